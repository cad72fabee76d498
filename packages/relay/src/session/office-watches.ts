import type { Fields } from '@pelmoria/contract'

type Call = (method: string, params: Fields) => unknown

/**
 * Counts a device's office watches, since the engine only has one counter for all. So a device ends no more watches
 * than it started, and leaves none open.
 */
export class OfficeWatches {
  readonly #call: Call
  #count = 0
  #last: Promise<unknown> = Promise.resolve()

  constructor(call: Call) {
    this.#call = call
  }

  watch(params: Fields): Promise<unknown> {
    return this.#inTurn(async () => {
      const result = await this.#call('office.watch', params)
      this.#count++
      return result
    })
  }

  unwatch(params: Fields): Promise<unknown> {
    return this.#inTurn(async () => {
      if (this.#count === 0) return { ok: true }
      const result = await this.#call('office.unwatch', params)
      this.#count--
      return result
    })
  }

  /** Ends all open watches, including those that are just being started. */
  unwatchAll(): void {
    void this.#inTurn(() =>
      Promise.allSettled(Array.from({ length: this.#count }, async () => this.#call('office.unwatch', {}))),
    )
  }

  /** Runs calls one after the other. In parallel, two calls of `unwatch` could end the same watch. */
  #inTurn(work: () => Promise<unknown>): Promise<unknown> {
    const result = this.#last.then(work, work)
    this.#last = result
    return result
  }
}

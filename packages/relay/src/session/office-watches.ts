import type { Fields } from '@pelmoria/contract'

type Call = (method: string, params: Fields) => unknown

/** The engine only counts office watches, so a device may end no more than it began, and leaves none behind. */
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

  /** Also those that are still on their way. */
  giveBack(): void {
    void this.#inTurn(() =>
      Promise.allSettled(Array.from({ length: this.#count }, async () => this.#call('office.unwatch', {}))),
    )
  }

  /** Side by side, two unwatches would both find the same watch. */
  #inTurn(work: () => Promise<unknown>): Promise<unknown> {
    const result = this.#last.then(work, work)
    this.#last = result
    return result
  }
}

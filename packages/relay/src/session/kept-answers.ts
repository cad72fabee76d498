/** More than a device waits for at once. */
const MOST = 1000

/**
 * The answers that one device has not confirmed yet. A device whose line was lost sends its request again over the next
 * one, and gets the answer to the first: nothing is done twice.
 */
export class KeptAnswers {
  readonly #answers = new Map<unknown, Promise<unknown>>()
  /** For copies of a request that an earlier line still brings when the device no longer waits. */
  readonly #done = new Set<unknown>()

  /** Calls `work` for the first request with this id only. */
  async once(id: string, work: () => Promise<unknown>): Promise<unknown> {
    if (this.#done.has(id)) return undefined
    const answer = this.#answers.get(id) ?? work()
    this.#answers.set(id, answer)
    dropOldest(this.#answers)
    return answer
  }

  /** The device no longer waits for these. */
  finish(ids: readonly unknown[]): void {
    for (const id of ids) {
      this.#answers.delete(id)
      this.#done.add(id)
      dropOldest(this.#done)
    }
  }
}

const dropOldest = (kept: Map<unknown, unknown> | Set<unknown>): void => {
  if (kept.size > MOST) kept.delete(kept.keys().next().value)
}

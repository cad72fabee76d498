/** More than a device waits for at once. */
const MOST = 500

/**
 * The answers that one device has not confirmed yet. A device whose line was lost sends its request again over the next
 * one, and gets the answer to the first: nothing is done twice.
 */
export class KeptAnswers {
  readonly #answers = new Map<unknown, Promise<unknown>>()

  /** Calls `work` for the first request with this id only. */
  once(id: string, work: () => Promise<unknown>): Promise<unknown> {
    const answer = this.#answers.get(id) ?? work()
    this.#answers.set(id, answer)
    const [oldest] = this.#answers.keys()
    if (oldest !== undefined && this.#answers.size > MOST) this.#answers.delete(oldest)
    return answer
  }

  /** The device no longer waits for these. */
  drop(ids: readonly unknown[]): void {
    for (const id of ids) this.#answers.delete(id)
  }
}

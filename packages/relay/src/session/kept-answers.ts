/** Limit for stored replies, and for confirmed ids. A device never has this many requests pending. */
const MAX_STORED = 1000

/**
 * Stores replies that a device has not confirmed yet. After a lost connection the device repeats its request and gets
 * the first reply, so nothing is done twice.
 */
export class KeptAnswers {
  readonly #answers = new Map<unknown, Promise<unknown>>()
  /**
   * Ids of the requests whose replies the device has confirmed. A late copy of such a request, from an earlier
   * connection, must not run again.
   */
  readonly #done = new Set<unknown>()

  /**
   * Runs `work` only for the first request with this id. Repeated ones get the same reply, or undefined once it was
   * confirmed.
   */
  async once(id: string, work: () => Promise<unknown>): Promise<unknown> {
    if (this.#done.has(id)) return undefined
    const answer = this.#answers.get(id) ?? work()
    this.#answers.set(id, answer)
    dropOldest(this.#answers)
    return answer
  }

  /** Call this when the device has received these replies, or no longer waits for them. */
  finish(ids: readonly unknown[]): void {
    for (const id of ids) {
      this.#answers.delete(id)
      this.#done.add(id)
      dropOldest(this.#done)
    }
  }
}

const dropOldest = (kept: Map<unknown, unknown> | Set<unknown>): void => {
  if (kept.size > MAX_STORED) kept.delete(kept.keys().next().value)
}

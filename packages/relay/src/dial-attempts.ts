/** A relay that accepts each link and drops it at once must not be dialled again and again. */
const LASTING_MS = 60_000

/** Counts the dials in a row since the last link that lasted, by which the pauses between them grow. */
export class DialAttempts {
  #count = 0
  #connectedAt = Number.POSITIVE_INFINITY

  constructor(private readonly now: () => number = Date.now) {}

  get count(): number {
    return this.#count
  }

  connected(): void {
    this.#connectedAt = this.now()
  }

  /** The link has ended, or none came about. */
  ended(): void {
    if (this.now() - this.#connectedAt >= LASTING_MS) this.#count = 0
    this.#connectedAt = Number.POSITIVE_INFINITY
  }

  /** Counts one more; gives the number before. */
  next(): number {
    return this.#count++
  }

  startOver(): void {
    this.#count = 0
  }
}

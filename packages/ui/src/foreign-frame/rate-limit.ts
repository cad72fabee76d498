/** Allows a burst of `atOnce` events, and then `perMs` events for each millisecond. */
export class RateLimit {
  #count = 0
  #countedAt = 0

  constructor(
    private readonly atOnce: number,
    private readonly perMs: number,
  ) {}

  /** Counts events. Returns whether there are too many. */
  isExceededBy(events: number, now = performance.now()): boolean {
    this.#count = Math.max(0, this.#count - (now - this.#countedAt) * this.perMs) + events
    this.#countedAt = now
    return this.#count > this.atOnce
  }
}

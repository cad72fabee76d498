const MINUTE_MS = 60_000

const minuteOf = (time: number): number => Math.floor(time / MINUTE_MS)

/**
 * The sessions that this process began, each with its minute. Up to 0.61 the program names their files after it, and
 * damages one that it reopens within the same minute.
 */
export class FreshSessions {
  private readonly minutes = new Map<string, number>()

  began(id: string, now: number): void {
    this.minutes.set(id, minuteOf(now))
  }

  /** How long to wait before a session can be reopened. */
  rest(id: string, now: number): number {
    return this.minutes.get(id) === minuteOf(now) ? MINUTE_MS - (now % MINUTE_MS) + 1000 : 0
  }
}

const MINUTE_MS = 60_000

const minuteOf = (time: number): number => Math.floor(time / MINUTE_MS)

/**
 * The sessions that this process has created, with the minute of their creation. Up to 0.61 the program puts that
 * minute into the file name, and damages a session that is resumed within the same minute.
 */
export class FreshSessions {
  private readonly minutes = new Map<string, number>()

  recordStart(id: string, now: number): void {
    this.minutes.set(id, minuteOf(now))
  }

  /** How long to wait before the session can be resumed, with a second to spare. */
  waitMs(id: string, now: number): number {
    return this.minutes.get(id) === minuteOf(now) ? MINUTE_MS - (now % MINUTE_MS) + 1000 : 0
  }
}

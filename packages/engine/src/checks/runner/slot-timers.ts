import { type Clock, LOOK_AT_CLOCK_MS, noticeTimeZone, type Timer } from '../../core'

/** A slot that was missed while the application was closed is run at the start, unless it is older than this. */
export const CATCH_UP_MS = 6 * 60 * 60_000

/** Runs work that nobody waits for; logs its error instead of throwing. */
export const logFailure = (work: () => void): void => {
  try {
    work()
  } catch (error) {
    console.error('[pelmoria] scheduled work failed', error)
  }
}

/** At most one timer for each key, for a time of the clock. */
export class SlotTimers {
  private readonly timers = new Map<string, Timer>()
  private stopped = false

  constructor(private readonly clock: Clock) {}

  /** Until then, `rearm` is called at every look, since the time may have become another on a journey. */
  arm(key: string, at: number, action: () => void, rearm: () => void): void {
    this.cancel(key)
    if (this.stopped) return
    const wait = Math.max(0, Math.min(at - this.clock.now(), LOOK_AT_CLOCK_MS))
    const timer = this.clock.setTimeout(() => {
      this.timers.delete(key)
      noticeTimeZone()
      logFailure(this.clock.now() >= at ? action : rearm)
    }, wait)
    timer.unref?.()
    this.timers.set(key, timer)
  }

  cancel(key: string): void {
    const timer = this.timers.get(key)
    if (timer) this.clock.clearTimeout(timer)
    this.timers.delete(key)
  }

  stop(): void {
    this.stopped = true
    for (const key of [...this.timers.keys()]) this.cancel(key)
  }
}

import { CLOCK_CHECK_MS, type Clock, refreshTimeZone, type Timer } from '../../core'
import { type Cron, previousAt } from '../cron'

const MINUTE_MS = 60_000

/**
 * A scheduled run that was missed while the application was closed is made up at the next start, unless it is older
 * than this.
 */
export const CATCH_UP_MS = 6 * 60 * 60_000

/** Calls `work` and logs its error, for work without a caller that could handle it. */
export const runLoggingErrors = (work: () => void): void => {
  try {
    work()
  } catch (error) {
    console.error('[pelmoria] scheduled work failed', error)
  }
}

/** The difference between UTC and local time, in milliseconds. */
const offsetAt = (time: number): number => new Date(time).getTimezoneOffset() * MINUTE_MS

/** Calls functions on cron schedules, with at most one schedule for each key. */
export class SlotTimers {
  private readonly timers = new Map<string, Timer>()
  private stopped = false

  constructor(private readonly clock: Clock) {}

  /**
   * Calls `work` at each slot, a time at which the schedule is due. Checks the clock every full minute instead of
   * setting one long timer: the PC may have slept, changed the time zone, or had its clock set.
   */
  repeat(key: string, cron: Cron, work: (slot: number) => void): void {
    let checkedAt = this.clock.now()
    let offset = offsetAt(checkedAt)
    let lastRunSlot: number | undefined
    const checkClock = () => {
      refreshTimeZone()
      const now = this.clock.now()
      // If the new time zone is ahead, the local time has jumped forward. Slots in the skipped time still run.
      const ahead = Math.max(0, offset - offsetAt(checkedAt))
      // If the PC slept through several slots, only the latest one runs.
      const slot = previousAt(cron, now, now - checkedAt + ahead - 1)
      checkedAt = now
      offset = offsetAt(now)
      this.scheduleCheck(key, checkClock)
      if (slot === null || slot === lastRunSlot) return // the same slot comes again after the clock was set back
      lastRunSlot = slot
      runLoggingErrors(() => work(slot))
    }
    this.cancel(key)
    this.scheduleCheck(key, checkClock)
  }

  has(key: string): boolean {
    return this.timers.has(key)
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

  private scheduleCheck(key: string, checkClock: () => void): void {
    if (this.stopped) return
    const timer = this.clock.setTimeout(checkClock, CLOCK_CHECK_MS - (this.clock.now() % CLOCK_CHECK_MS))
    timer.unref?.()
    this.timers.set(key, timer)
  }
}

import { type Clock, LOOK_AT_CLOCK_MS, noticeTimeZone, type Timer } from '../../core'
import { type Cron, previousAt } from '../cron'

const MINUTE_MS = 60_000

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

/** What the clock on the wall has to be moved by to show UTC. */
const offsetAt = (time: number): number => new Date(time).getTimezoneOffset() * MINUTE_MS

/** Runs work at the slots of schedules, at most one schedule for each key. */
export class SlotTimers {
  private readonly timers = new Map<string, Timer>()
  private stopped = false

  constructor(private readonly clock: Clock) {}

  /** Looks at the clock at every full minute: the PC may have slept, travelled, or had its clock set. */
  repeat(key: string, cron: Cron, work: (slot: number) => void): void {
    let lookedAt = this.clock.now()
    let offset = offsetAt(lookedAt)
    let done: number | undefined
    const look = () => {
      noticeTimeZone()
      const now = this.clock.now()
      // In a time zone that is ahead, the slots since the last look begin at what the clock showed then.
      const ahead = Math.max(0, offset - offsetAt(lookedAt))
      // Of the slots that the PC slept through, the latest stands for all.
      const slot = previousAt(cron, now, now - lookedAt + ahead - 1)
      lookedAt = now
      offset = offsetAt(now)
      this.wait(key, look)
      if (slot === null || slot === done) return // the same again when the clock was set back
      done = slot
      logFailure(() => work(slot))
    }
    this.cancel(key)
    this.wait(key, look)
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

  private wait(key: string, look: () => void): void {
    if (this.stopped) return
    const timer = this.clock.setTimeout(look, LOOK_AT_CLOCK_MS - (this.clock.now() % LOOK_AT_CLOCK_MS))
    timer.unref?.()
    this.timers.set(key, timer)
  }
}

import type { Clock, Timer } from './clock'

/** Timers stand still while the PC sleeps. So no timer runs longer than this before the clock is checked again. */
export const CLOCK_CHECK_MS = 60_000

/** Runs a callback at a given time: never earlier, and after a sleep of the PC at most a minute late. */
export class Alarm {
  private timer: Timer | null = null

  constructor(private readonly clock: Clock) {}

  /** Replaces the earlier time and callback. */
  set(at: number, run: () => void, leastMs = 1): void {
    this.clear()
    const wait = Math.min(Math.max(at - this.clock.now(), leastMs), CLOCK_CHECK_MS)
    this.timer = this.clock.setTimeout(() => (this.clock.now() < at ? this.set(at, run) : run()), wait)
    this.timer.unref?.()
  }

  clear(): void {
    if (this.timer) this.clock.clearTimeout(this.timer)
    this.timer = null
  }
}

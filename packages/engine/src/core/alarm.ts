import type { Clock, Timer } from './clock'

/** Timers stand still while the PC sleeps, so none is trusted for longer than this. */
export const LOOK_AT_CLOCK_MS = 60_000

/** Runs a callback at a time of day: never before it, and at most a minute after the PC has woken up. */
export class Alarm {
  private timer: Timer | null = null

  constructor(private readonly clock: Clock) {}

  /** Replaces the time that was set before. */
  set(at: number, run: () => void, leastMs = 1): void {
    this.clear()
    const wait = Math.min(Math.max(at - this.clock.now(), leastMs), LOOK_AT_CLOCK_MS)
    this.timer = this.clock.setTimeout(() => (this.clock.now() < at ? this.set(at, run) : run()), wait)
    this.timer.unref?.()
  }

  clear(): void {
    if (this.timer) this.clock.clearTimeout(this.timer)
    this.timer = null
  }
}

import type { Clock, Timer } from '../src/core'

/** The real clock, which a test can move forward. */
export class LeapingClock implements Clock {
  private ahead = 0
  private readonly waiting = new Map<Timer, { due: number; run: () => void }>()

  now(): number {
    return Date.now() + this.ahead
  }

  setTimeout(run: () => void, ms: number): Timer {
    const timer = setTimeout(() => {
      this.waiting.delete(timer)
      run()
    }, ms)
    this.waiting.set(timer, { due: this.now() + ms, run })
    return timer
  }

  clearTimeout(timer: Timer): void {
    clearTimeout(timer as NodeJS.Timeout)
    this.waiting.delete(timer)
  }

  /** Moves the time forward. Timers that become due fire at once. */
  leap(ms: number): void {
    this.ahead += ms
    for (const [timer, { due, run }] of [...this.waiting]) {
      if (due > this.now()) continue
      this.clearTimeout(timer)
      run()
    }
  }
}

import type { Clock, Timer } from '../src/core'

interface Waiting extends Timer {
  due: number
  run: () => void
}

/** A clock that stands still until the test advances it. */
export class FakeClock implements Clock {
  private timers: Waiting[] = []

  constructor(private time = 1_700_000_000_000) {}

  now(): number {
    return this.time
  }

  setTimeout(run: () => void, ms: number): Timer {
    const timer: Waiting = { due: this.time + ms, run }
    this.timers.push(timer)
    return timer
  }

  clearTimeout(timer: Timer): void {
    this.timers = this.timers.filter((one) => one !== timer)
  }

  /** The number of pending timers. 0 shows that a service has cleared its own. */
  get waiting(): number {
    return this.timers.length
  }

  /** Simulates sleep of the PC: the time advances, but no timer fires. */
  sleep(ms: number): void {
    this.time += ms
    for (const timer of this.timers) timer.due += ms
  }

  /** Advances the time. Due timers fire in order, and each one's asynchronous work finishes before the next fires. */
  async advance(ms: number): Promise<void> {
    const end = this.time + ms
    for (;;) {
      const next = this.timers
        .filter((timer) => timer.due <= end)
        .reduce<Waiting | undefined>(
          (first, timer) => (first && first.due <= timer.due ? first : timer),
          undefined,
        )
      if (!next) break
      this.clearTimeout(next)
      this.time = Math.max(this.time, next.due)
      next.run()
      await settled()
    }
    this.time = end
    await settled()
  }
}

const settled = () => new Promise<void>((resolve) => setImmediate(resolve))

import { fields } from '@pelmoria/contract'
import type { Clock } from '../../core'

/** The longest delay that Claude's program accepts for "ScheduleWakeup". */
const WAKES_WITHIN_SEC = 60 * 60
/** The program wakes its agent at a full minute, which may be the one after. */
const WAKES_LATE_MS = 2 * 60_000

/** When the agent will wake itself up. Its program has no event for that, so this reads it from the agent's tool calls. */
export class WakePlans {
  #wakesUntil = 0
  /** Scheduled checks, repeated and single ones. */
  #checks = 0
  #singleChecks = 0

  constructor(private readonly clock: Clock) {}

  /** A wake-up is due that ends with the child. */
  get wakesSoon(): boolean {
    return this.clock.now() < this.#wakesUntil
  }

  /** Scheduled checks are left. They survive a restart of the child with the same record. */
  get hasChecks(): boolean {
    return this.#checks > 0
  }

  childStarted(resumed: boolean): void {
    this.#wakesUntil = 0
    if (!resumed) this.#checks = this.#singleChecks = 0
  }

  toolCalled(name: string, input: unknown): void {
    const { recurring, stop, delaySeconds } = fields(input)
    if (name === 'CronCreate') {
      this.#checks++
      if (recurring === false) this.#singleChecks++
    } else if (name === 'CronDelete') {
      this.#checks = Math.max(0, this.#checks - 1)
      this.#singleChecks = Math.min(this.#singleChecks, this.#checks)
    } else if (name === 'ScheduleWakeup') {
      const seconds = Math.min(Number(delaySeconds) || WAKES_WITHIN_SEC, WAKES_WITHIN_SEC)
      this.#wakesUntil = stop === true ? 0 : this.clock.now() + seconds * 1000 + WAKES_LATE_MS
    }
  }

  /** The agent began to work by itself, so one of the single checks is done. */
  wokeUp(): void {
    if (this.#singleChecks === 0) return
    this.#singleChecks--
    this.#checks--
  }
}

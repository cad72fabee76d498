import { fields } from '@pelmoria/contract'
import type { Clock } from '../../core'

/** The longest delay that Claude accepts for "ScheduleWakeup", in seconds. */
const WAKES_WITHIN_SEC = 60 * 60
/** Claude wakes its agent at a full minute, so it may be late. */
const WAKES_LATE_MS = 2 * 60_000

/** When the agent will wake itself up. Claude has no event for that, so it is derived from the agent's tool calls. */
export class WakePlans {
  #wakesUntil = 0
  /** The number of jobs from "CronCreate", and how many of them run only once. */
  #checks = 0
  #singleChecks = 0

  constructor(private readonly clock: Clock) {}

  /** Whether a "ScheduleWakeup" is due. It is lost when the child ends. */
  get wakesSoon(): boolean {
    return this.clock.now() < this.#wakesUntil
  }

  /** Whether jobs from "CronCreate" are left. They survive a restart of the child in the same agent session. */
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

  /** The agent has started by itself, so one of the single jobs is done. */
  wokeUp(): void {
    if (this.#singleChecks === 0) return
    this.#singleChecks--
    this.#checks--
  }
}

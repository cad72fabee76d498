import { fields } from '@pelmoria/contract'
import type { Clock } from '../../core'

/** The longest delay that Claude accepts for "ScheduleWakeup", in seconds. */
const MAX_WAKEUP_DELAY_SEC = 60 * 60
/** How late a wake-up may be, since Claude wakes its agent only at a full minute. */
const WAKES_LATE_MS = 2 * 60_000

/** When the agent will wake itself up. Claude has no event for that, so it is derived from the agent's tool calls. */
export class WakePlans {
  #wakesUntil = 0
  /** The number of jobs from "CronCreate", and how many of them run only once. */
  #cronJobs = 0
  #singleCronJobs = 0

  constructor(private readonly clock: Clock) {}

  /** Whether a "ScheduleWakeup" is still to come. The end of the child cancels it. */
  get wakesSoon(): boolean {
    return this.clock.now() < this.#wakesUntil
  }

  /** Whether jobs from "CronCreate" are left. They survive a restart of the child in the same agent session. */
  get hasCronJobs(): boolean {
    return this.#cronJobs > 0
  }

  childStarted(resumed: boolean): void {
    this.#wakesUntil = 0
    if (!resumed) this.#cronJobs = this.#singleCronJobs = 0
  }

  toolCalled(name: string, input: unknown): void {
    const { recurring, stop, delaySeconds } = fields(input)
    if (name === 'CronCreate') {
      this.#cronJobs++
      if (recurring === false) this.#singleCronJobs++
    } else if (name === 'CronDelete') {
      this.#cronJobs = Math.max(0, this.#cronJobs - 1)
      this.#singleCronJobs = Math.min(this.#singleCronJobs, this.#cronJobs)
    } else if (name === 'ScheduleWakeup') {
      const seconds = Math.min(Number(delaySeconds) || MAX_WAKEUP_DELAY_SEC, MAX_WAKEUP_DELAY_SEC)
      this.#wakesUntil = stop === true ? 0 : this.clock.now() + seconds * 1000 + WAKES_LATE_MS
    }
  }

  /** Called when the agent has started by itself. One of the jobs that run only once is then done. */
  wokeUp(): void {
    if (this.#singleCronJobs === 0) return
    this.#singleCronJobs--
    this.#cronJobs--
  }
}

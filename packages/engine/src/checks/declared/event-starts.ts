import { fields, records } from '@pelmoria/contract'
import type { Clock, Settings } from '../../core'
import type { CheckRunner } from '../runner/check-runner'
import { isAhead } from './declared-log'

const SEEN_KEY = 'automations.events.seen'
const WAITING_KEY = 'automations.events.waiting'

/** An automation that should start after an event but could not yet. */
interface Waiting {
  id: string
  event: string
}

/** Starts automations that follow an event, when the event's log shows a newer success. */
export class EventStarts {
  private waiting: Waiting[]

  constructor(
    private readonly settings: Settings,
    private readonly runner: Pick<CheckRunner, 'fire' | 'startEvent'>,
    private readonly clock: Pick<Clock, 'now'>,
  ) {
    this.waiting = records(settings.getJson(WAITING_KEY)).flatMap(({ id, event }) =>
      typeof id === 'string' && typeof event === 'string' ? [{ id, event }] : [],
    )
  }

  get hasWaiting(): boolean {
    return this.waiting.length > 0
  }

  /** Starts nothing for events until now: the first record of an event never does. */
  skipMissed(): void {
    this.settings.delete(SEEN_KEY)
    this.setWaiting([])
  }

  retry(): void {
    this.setWaiting(this.waiting.filter(({ id, event }) => !this.runner.startEvent(id, event)))
  }

  /**
   * Records the latest success of each event. With `fire`, starts what follows an event with a newer success than
   * recorded. The first record of an event starts nothing.
   */
  recordSuccesses(succeededAt: ReadonlyMap<string, number>, { fire }: { fire: boolean }): void {
    const seen = fields(this.settings.getJson(SEEN_KEY))
    const now = this.clock.now()
    const isKnown = (event: string) => typeof seen[event] === 'number' && !isAhead(seen[event], now)
    const changed = [...succeededAt].filter(
      ([event, at]) => !isKnown(event) || (fire && at > Number(seen[event])),
    )
    if (changed.length === 0) return
    // Store this before starting anything. Otherwise a failed write would start the same automations at every poll.
    this.settings.set(SEEN_KEY, JSON.stringify({ ...seen, ...Object.fromEntries(changed) }))
    for (const [event] of changed) if (isKnown(event)) this.startFollowers(event)
  }

  /** Starts the checks that follow the event, and remembers those that must be retried. */
  private startFollowers(event: string): void {
    const waits = (id: string) => this.waiting.some((pair) => pair.id === id && pair.event === event)
    const ids = this.runner.fire(event).filter((id) => !waits(id))
    this.setWaiting([...this.waiting, ...ids.map((id) => ({ id, event }))])
  }

  /** A call either adds or removes entries, never both, so comparing the length is enough. */
  private setWaiting(waiting: Waiting[]): void {
    if (waiting.length === this.waiting.length) return
    this.waiting = waiting
    this.settings.set(WAITING_KEY, JSON.stringify(waiting))
  }
}

import { CHECK_TOOL_PREFIX, type CheckRow, type ChecksView } from '@pelmoria/contract'
import type { CheckDefinition } from '../check-definition'
import { type Cron, describeSchedule, nextAt, parseCron, previousAt } from '../cron'
import { CHECK_COPY } from '../texts'
import { CheckAsks } from './check-asks'
import { CheckStore, type CheckTrigger } from './check-store'
import { executeCheck } from './execute-check'
import { MorningBriefing } from './morning-briefing'
import type { RunnerDeps } from './runner-deps'
import { CATCH_UP_MS, runLoggingErrors, SlotTimers } from './slot-timers'

/** Has the list of checks, and starts each one on its schedule, after its event or by hand. */
export class CheckRunner {
  /** In the order in which they were first added. */
  private readonly checks: Map<string, CheckDefinition>
  private readonly running = new Map<string, Promise<void>>()
  private readonly store: CheckStore
  private readonly timers: SlotTimers
  private readonly asks: CheckAsks
  private readonly briefing: MorningBriefing
  private stopped = false

  constructor(private readonly deps: RunnerDeps) {
    this.checks = new Map(deps.checks.map((check) => [check.id, check]))
    this.store = new CheckStore(deps)
    this.timers = new SlotTimers(deps.clock)
    this.asks = new CheckAsks(deps)
    this.briefing = new MorningBriefing({
      ...deps,
      store: this.store,
      timers: this.timers,
      checks: this.checks,
    })
  }

  get busy(): boolean {
    return this.running.size > 0
  }

  /** Ends the runs and proposals that remain from the last engine. Call this before any new ones start. */
  closeLeftovers(): void {
    const { approvals, clock, log, emit } = this.deps
    const runs = this.store.interruptLeftovers(clock.now())
    if (runs > 0) log('check.interrupted', null, { runs, reason: 'restart' })
    for (const approval of approvals.closeByToolPrefix(CHECK_TOOL_PREFIX, 'interrupted')) {
      log('approval.decided', null, { id: approval.id, status: approval.status })
      emit({ type: 'approval.decided', approval })
    }
  }

  start(): void {
    for (const check of this.checks.values()) {
      if (this.hasMissedSlot(check)) void this.run(check.id, 'catch-up')
      this.schedule(check)
    }
    const slot = this.briefing.missedSlot()
    if (slot !== null) {
      // The missed runs that have just started may add cards to the briefing.
      void Promise.all(this.running.values()).then(() => {
        if (!this.stopped) runLoggingErrors(() => this.briefing.deliver(slot))
      })
    }
    this.briefing.schedule()
    this.emitChanged()
  }

  /** Does not wait for running checks. The next start of the engine marks them as interrupted. */
  stop(): Promise<void> {
    this.stopped = true
    this.timers.stop()
    return this.asks.stop()
  }

  view(): Omit<ChecksView, 'events'> {
    const checks = [...this.checks.values()].filter((check) => this.available(check))
    return { checks: checks.map((check) => this.rowOf(check)), briefingAt: this.store.briefingAt }
  }

  toggle(id: string, on: boolean): void {
    const check = this.existing(id)
    this.store.setEnabled(id, on, this.deps.clock.now())
    this.deps.log('check.toggle', null, { id, enabled: on })
    this.schedule(check)
    this.emitChanged()
  }

  /** Runs of the check that were due until now are not made up for. */
  skipMissed(id: string): void {
    this.store.skipMissed(id, this.deps.clock.now())
  }

  /** Adds or replaces a check. Does not catch up on runs that were missed before. */
  put(check: CheckDefinition): void {
    const { schedule, automation } = check
    const canStart = schedule ? parseCron(schedule) : automation?.after || automation?.declared
    if (!canStart) throw new Error(CHECK_COPY.badSchedule)
    this.checks.set(check.id, check)
    this.schedule(check)
    this.emitChanged()
  }

  remove(id: string): void {
    this.existing(id)
    this.timers.cancel(id)
    this.checks.delete(id)
    this.emitChanged()
  }

  /** Starts the checks that follow the event. Returns the ids of those that must be retried. */
  fire(event: string): string[] {
    return [...this.checks.keys()].filter((id) => !this.startEvent(id, event))
  }

  /** Starts the check if the event triggers it. Returns false if the check is busy and must be retried. */
  startEvent(id: string, event: string): boolean {
    const check = this.checks.get(id)
    if (check?.automation?.after !== event || check.automation.declared) return true
    if (!this.store.enabled(id) || !this.available(check)) return true
    if (this.running.has(id) || check.busy?.() || check.queued?.()) return false
    void this.run(id, 'event')
    return true
  }

  setBriefingAt(hhmm: string): void {
    this.briefing.setTime(hhmm)
    this.emitChanged()
  }

  /** Throws for an unknown id. The promise resolves when the run has ended, and never rejects. */
  run(id: string, trigger: CheckTrigger): Promise<void> {
    const { clock, log } = this.deps
    const check = this.existing(id)
    if (this.stopped) return Promise.resolve()
    if (!this.available(check)) {
      if (trigger !== 'schedule') log('check.unavailable', null, { id, trigger, app: check.app })
      return Promise.resolve()
    }
    if (this.running.has(id) || check.busy?.()) {
      this.store.skipped(id, trigger, clock.now())
      log('check.skipped', null, { id, trigger })
      this.emitChanged()
      return Promise.resolve()
    }
    return this.execute(check, trigger)
  }

  /** Asks an AI in a temporary conversation; resolves with its answer. */
  ask(...args: Parameters<CheckAsks['ask']>): Promise<string> {
    return this.asks.ask(...args)
  }

  private execute(check: CheckDefinition, trigger: CheckTrigger): Promise<void> {
    // `executeCheck` emits an event before it returns its promise. Listeners must already see the check as running.
    this.running.set(check.id, Promise.resolve())
    const run = executeCheck(check, trigger, {
      ...this.deps,
      store: this.store,
      ask: (prompt, cwd) => this.ask(prompt, cwd),
      stopped: () => this.stopped,
    })
      .catch((error) => console.error(`[pelmoria] could not record the check "${check.id}"`, error))
      .finally(() => {
        this.running.delete(check.id)
        if (!this.stopped) this.emitChanged()
      })
    this.running.set(check.id, run)
    return run
  }

  private hasMissedSlot(check: CheckDefinition): boolean {
    const cron = this.cronOf(check)
    if (!cron || !this.available(check)) return false
    const now = this.deps.clock.now()
    const slot = previousAt(cron, now, CATCH_UP_MS)
    const since = Math.max(check.since ?? 0, this.store.missedSkippedAt(check.id))
    return slot !== null && slot >= since && !this.store.ranBetween(check.id, slot, now)
  }

  private schedule(check: CheckDefinition): void {
    const { id } = check
    const start = (slot: number) => {
      if (!this.store.ranBetween(id, slot, this.deps.clock.now())) void this.run(id, 'schedule')
    }
    const cron = this.cronOf(check)
    if (cron) this.timers.repeat(id, cron, start)
    else this.timers.cancel(id)
  }

  /** Null if the check is switched off or has no schedule. */
  private cronOf({ id, schedule }: CheckDefinition): Cron | null {
    return this.store.enabled(id) ? parseCron(schedule) : null
  }

  private available({ app }: CheckDefinition): boolean {
    return app === undefined || this.deps.appInstalled?.(app) === true
  }

  private existing(id: string): CheckDefinition {
    const check = this.checks.get(id)
    if (!check) throw new Error(CHECK_COPY.unknown)
    return check
  }

  private rowOf(check: CheckDefinition): CheckRow {
    const { id, title, schedule, scheduleText, briefing, automation } = check
    const cron = this.cronOf(check)
    return {
      id,
      title,
      schedule,
      scheduleText: scheduleText ?? describeSchedule(schedule),
      enabled: this.store.enabled(id),
      briefing: briefing === true,
      running: this.running.has(id),
      nextAt: cron && this.timers.has(id) ? nextAt(cron, this.deps.clock.now()) : null,
      lastRun: this.store.last(id),
      ...(automation && { automation }),
    }
  }

  private emitChanged(): void {
    this.deps.emit({ type: 'checks.changed' })
  }
}

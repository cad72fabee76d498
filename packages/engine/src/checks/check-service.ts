import type { Automation, AutomationDraft, AutomationFields, ChecksView } from '@pelmoria/contract'
import type { Timer } from '../core'
import { automationCheck, stepCheck } from './automations/automation-check'
import { draftPrompt, parseDraft } from './automations/automation-draft'
import type { AutomationSender } from './automations/automation-sender'
import { AutomationStore, type KnownEvents } from './automations/automation-store'
import { AUTOMATION_COPY } from './automations/texts'
import type { CheckDefinition } from './check-definition'
import { DeclaredReader } from './declared/declared-reader'
import { EventStarts } from './declared/event-starts'
import { NO_JOBS, withLogs } from './declared/project-jobs'
import { CheckRunner } from './runner/check-runner'
import type { RunnerDeps } from './runner/runner-deps'
import { runLoggingErrors } from './runner/slot-timers'

const EVENT_POLL_MS = 5 * 60_000

interface CheckServiceDeps extends RunnerDeps {
  automate: AutomationSender
  /** The home folder, for declared logs whose path begins with "~/". */
  home: string
}

/** Runs the built-in checks, the person's automations and the steps that projects declare. */
export class CheckService {
  private readonly automations: AutomationStore
  private readonly runner: CheckRunner
  private readonly reader: DeclaredReader
  private readonly eventStarts: EventStarts
  private jobs = NO_JOBS
  /**
   * The definitions that the runner last got, as JSON, by check id. Only for checks that depend on the projects' files.
   */
  private readonly lastPutJson = new Map<string, string>()
  private pollTimer: Timer | null = null
  private running = false

  constructor(private readonly deps: CheckServiceDeps) {
    this.automations = new AutomationStore(deps)
    // Event titles are still unknown here. The first `sync` adds them.
    const stored = this.automations.list().map((automation) => this.checkOf(automation))
    this.runner = new CheckRunner({ ...deps, checks: [...deps.checks, ...stored] })
    this.reader = new DeclaredReader(deps.home)
    this.eventStarts = new EventStarts(deps.settings, this.runner, deps.clock)
  }

  get busy(): boolean {
    return this.runner.busy
  }

  /** Ends the runs and proposals that remain from the last engine. */
  closeLeftovers(): void {
    this.runner.closeLeftovers()
  }

  /** Reads the projects' declarations without blocking the engine. `start` and `list` then use the result. */
  prepare(): Promise<void> {
    return this.reader.prepare(this.deps.projects?.() ?? [])
  }

  start(): void {
    this.runner.start()
    this.running = true
    this.poll()
  }

  stop(): Promise<void> {
    this.running = false
    if (this.pollTimer) this.deps.clock.clearTimeout(this.pollTimer)
    this.pollTimer = null
    return this.runner.stop()
  }

  list(): ChecksView {
    this.sync()
    return this.view()
  }

  automation(id: string): Automation | null {
    return this.automations.get(id)
  }

  toggle(id: string, on: boolean): ChecksView {
    this.runner.toggle(id, on)
    return this.view()
  }

  switchOffAutomations(): void {
    for (const { id, automation, enabled } of this.list().checks) {
      if (automation && enabled) this.runner.toggle(id, false)
    }
  }

  /** Call it before `start` if another PC may have run what was due until now. */
  skipMissedAutomations(): void {
    for (const { id } of this.automations.list()) this.runner.skipMissed(id)
    this.eventStarts.skipMissed()
  }

  runNow(id: string): void {
    void this.runner.run(id, 'manual')
  }

  setBriefingAt(hhmm: string): ChecksView {
    this.runner.setBriefingAt(hhmm)
    return this.view()
  }

  async draft(text: string): Promise<AutomationDraft> {
    const sentence = text.trim()
    if (!sentence) throw new Error(AUTOMATION_COPY.noSentence)
    this.sync()
    const { events } = this
    const prompt = draftPrompt(sentence, events, this.deps.clock.now())
    return parseDraft(await this.runner.ask(prompt, this.deps.zunDir, { failWhenLimited: true }), events)
  }

  save(fields: AutomationFields): ChecksView {
    this.sync()
    const saved = this.automations.save(fields, this.deps.clock.now(), this.events)
    this.lastPutJson.delete(saved.id)
    // `sync` removes what `putIfChanged` has put, except checks that start after an event. So put an automation with a
    // schedule directly.
    if (saved.after) this.putIfChanged(this.checkOf(saved))
    else this.runner.put(this.checkOf(saved))
    return this.view()
  }

  remove(id: string): ChecksView {
    this.automations.remove(id)
    this.drop(id)
    return this.view()
  }

  /** Starts the automations whose events have happened. */
  private poll(): void {
    runLoggingErrors(() => {
      this.sync()
      this.eventStarts.retry()
      this.eventStarts.recordSuccesses(this.jobs.succeededAt, { fire: true })
    })
  }

  /** Updates the runner from the projects' files. */
  private sync(): void {
    const { projects, automate, clock } = this.deps
    this.jobs = withLogs(this.reader.readAllDeclared(projects?.() ?? []), clock.now())
    const followers = this.automations.list().filter(({ after }) => after)
    const checks = [
      ...this.jobs.steps.map((step) => stepCheck(step, automate, this.events)),
      ...followers.map((automation) => this.checkOf(automation)),
    ]
    for (const check of checks) this.putIfChanged(check)
    for (const id of this.lastPutJson.keys()) if (!checks.some((check) => check.id === id)) this.drop(id)
    if (this.jobs.events.length > 0 || followers.length > 0 || this.eventStarts.hasWaiting) this.armPoll()
    this.eventStarts.recordSuccesses(this.jobs.succeededAt, { fire: false })
  }

  /**
   * Puts a check into the runner if it has changed. Without this condition it would loop: each `put` makes the pages
   * ask for the list, which calls `sync` again.
   */
  private putIfChanged(check: CheckDefinition): void {
    const key = JSON.stringify([check.title, check.schedule, check.scheduleText, check.automation])
    if (this.lastPutJson.get(check.id) === key) return
    this.lastPutJson.set(check.id, key)
    this.runner.put(check)
  }

  private drop(id: string): void {
    this.lastPutJson.delete(id)
    this.runner.remove(id)
  }

  private armPoll(): void {
    if (!this.running || this.pollTimer) return
    this.pollTimer = this.deps.clock.setTimeout(() => {
      this.pollTimer = null
      void this.prepare().then(() => this.running && this.poll())
    }, EVENT_POLL_MS)
    this.pollTimer.unref?.()
  }

  private checkOf(automation: Automation): CheckDefinition {
    return automationCheck(automation, this.deps.automate, this.events)
  }

  private get events(): KnownEvents {
    return new Map(this.jobs.events.map(({ id, title }) => [id, title]))
  }

  private view(): ChecksView {
    return { ...this.runner.view(), events: this.jobs.events }
  }
}

import { randomUUID } from 'node:crypto'
import type { AgentHandle } from '../../agents'
import type { TurnOrigin } from '../../approvals'
import type { Clock, Timer } from '../../core'

/** What is known of one child; all of it ends with that child. */
class ChildRun {
  initialized = false
  initAt: number | null = null
  echoesSends = false
  namesPickUps = false
  background: readonly string[] = []
  cliRunning = false
  reportDue = false
  wokenFor: TurnOrigin | null = null
  readonly liveNetworkAgents = new Set<string>()
  connectionsTimer: Timer | null = null
}

/** The agent child of a conversation, and the change from one child to the next. */
export class ChildState {
  #child: AgentHandle | null = null
  #childId: string | null = null
  #gen = 0
  #switching = false
  #leaving: Promise<unknown> = Promise.resolve()
  #run = new ChildRun()

  get child(): AgentHandle | null {
    return this.#child
  }

  /** Kept after the child's end, since its work is stored under it. */
  get childId(): string | null {
    return this.#childId
  }

  /** Grows whenever a child is attached or detached, so that nothing from an earlier one counts. */
  get gen(): number {
    return this.#gen
  }

  /** The child is being replaced, and the conversation keeps its slot meanwhile. */
  get switching(): boolean {
    return this.#switching
  }

  /** Settles when every detached child has ended. */
  get leaving(): Promise<unknown> {
    return this.#leaving
  }

  get initialized(): boolean {
    return this.#run.initialized
  }

  /** When the child first reported its tool servers. */
  get initAt(): number | null {
    return this.#run.initAt
  }

  /** The child has named a message that it answered, so a result without names is about something else. */
  get echoesSends(): boolean {
    return this.#run.echoesSends
  }

  /** The child has sent "picked-up", which older Claude programs never do. */
  get namesPickUps(): boolean {
    return this.#run.namesPickUps
  }

  /** The ids of the child's background tasks. */
  get background(): readonly string[] {
    return this.#run.background
  }

  /** The agent program is at work, inside a turn or outside. */
  get cliRunning(): boolean {
    return this.#run.cliRunning
  }

  /** Its background tasks have ended, and it has yet to report on them. */
  get reportDue(): boolean {
    return this.#run.reportDue
  }

  /** Whom it acts for in what woke it outside turns, until it has finished that; null when nothing did. */
  get wokenFor(): TurnOrigin | null {
    return this.#run.wokenFor
  }

  /** Running sub-agents and workflows that act for someone other than the person. */
  get liveNetworkAgents(): ReadonlySet<string> {
    return this.#run.liveNetworkAgents
  }

  attach(child: AgentHandle): void {
    this.#child = child
    this.#childId = randomUUID()
    this.#gen++
    this.#switching = false
  }

  /** Forgets the child and all that was known of it. */
  detach(clock: Clock): void {
    if (this.#run.connectionsTimer) clock.clearTimeout(this.#run.connectionsTimer)
    this.#child = null
    this.#gen++
    this.#run = new ChildRun()
  }

  setSwitching(on: boolean): void {
    this.#switching = on
  }

  addLeaving(ended: Promise<unknown>): void {
    this.#leaving = Promise.all([this.#leaving, ended])
  }

  markInitialized(): void {
    this.#run.initialized = true
  }

  markServersReported(at: number): void {
    this.#run.initAt ??= at
  }

  markNamesPickUps(): void {
    this.#run.namesPickUps = true
  }

  markEchoesSends(): void {
    this.#run.echoesSends = true
  }

  setOwnWork(background: readonly string[], cliRunning: boolean, reportDue: boolean): void {
    this.#run.background = background
    this.#run.cliRunning = cliRunning
    this.#run.reportDue = reportDue
  }

  setWokenFor(origin: TurnOrigin | null): void {
    this.#run.wokenFor = origin
  }

  networkAgentStarted(id: string): void {
    this.#run.liveNetworkAgents.add(id)
  }

  networkAgentEnded(id: string): void {
    this.#run.liveNetworkAgents.delete(id)
  }

  /** The timer is cleared when the child is detached. */
  setConnectionsTimer(timer: Timer | null): void {
    this.#run.connectionsTimer = timer
  }
}

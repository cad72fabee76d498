import { randomUUID } from 'node:crypto'
import type { AgentHandle } from '../../agents'
import type { TurnOrigin } from '../../approvals'
import type { Clock, Timer } from '../../core'

/** State of one child, replaced when the child is detached. */
class ChildRun {
  initialized = false
  initAt: number | null = null
  /** Whether the agent's results name the messages that they answer. */
  echoesSends = false
  reportsReads = false
  background: readonly string[] = []
  cliRunning = false
  reportDue = false
  wokenFor: TurnOrigin | null = null
  readonly liveNetworkAgents = new Set<string>()
  connectionsTimer: Timer | null = null
}

/** The agent child of a conversation, and its replacement by the next one. */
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

  /** Stays after the child's end, since its background work is stored under this id. */
  get childId(): string | null {
    return this.#childId
  }

  /** Increases whenever a child is attached or detached, so that callbacks of an earlier child can be ignored. */
  get gen(): number {
    return this.#gen
  }

  /** Whether the child is being replaced. The conversation keeps its slot meanwhile. */
  get switching(): boolean {
    return this.#switching
  }

  /** Resolves when every detached child has ended. */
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

  /**
   * Whether the child's results contain the ids of the messages that they answer. A result without ids then belongs to
   * no message.
   */
  get echoesSends(): boolean {
    return this.#run.echoesSends
  }

  /** Whether the child reports the messages that it picks up. Older Claude programs never do. */
  get reportsReads(): boolean {
    return this.#run.reportsReads
  }

  /** The ids of the child's background tasks. */
  get background(): readonly string[] {
    return this.#run.background
  }

  /** Whether the agent program is working, in a turn or outside one. */
  get cliRunning(): boolean {
    return this.#run.cliRunning
  }

  /** Whether background tasks have ended and the agent has yet to report on them. */
  get reportDue(): boolean {
    return this.#run.reportDue
  }

  /** The origin of the work that the agent has begun by itself between turns; null when there is none. */
  get wokenFor(): TurnOrigin | null {
    return this.#run.wokenFor
  }

  /** Running sub-agents and workflows whose origin is not the person. */
  get liveNetworkAgents(): ReadonlySet<string> {
    return this.#run.liveNetworkAgents
  }

  attach(child: AgentHandle): void {
    this.#child = child
    this.#childId = randomUUID()
    this.#gen++
    this.#switching = false
  }

  /** Resets all state of the child. */
  detach(clock: Clock): void {
    if (this.#run.connectionsTimer) clock.clearTimeout(this.#run.connectionsTimer)
    this.#child = null
    this.#gen++
    this.#run = new ChildRun()
  }

  setSwitching(on: boolean): void {
    this.#switching = on
  }

  trackDetachedChild(ended: Promise<unknown>): void {
    this.#leaving = Promise.all([this.#leaving, ended])
  }

  markInitialized(): void {
    this.#run.initialized = true
  }

  markServersReported(at: number): void {
    this.#run.initAt ??= at
  }

  markReportsReads(): void {
    this.#run.reportsReads = true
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

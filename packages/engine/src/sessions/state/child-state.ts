import { randomUUID } from 'node:crypto'
import type { AgentHandle } from '../../agents'
import type { TurnOrigin } from '../../approvals'
import type { Clock, Timer } from '../../core'

/** What one child has reported. Forgotten when the child is detached. */
class ChildRun {
  initialized = false
  /** When the child first reported its tool servers. */
  initAt: number | null = null
  /**
   * Whether the child's results contain the ids of the messages that they answer. A result without ids then belongs to
   * no message.
   */
  echoesSends = false
  /** Whether the child reports the messages that it picks up. Older Claude programs never do. */
  reportsReads = false
  /** The ids of the child's background tasks. */
  background: readonly string[] = []
  /** Whether the agent program is working, in a turn or outside one. */
  cliRunning = false
  /** Whether background tasks have ended and the agent has yet to report on them. */
  reportDue = false
  /** The origin of the work that the agent has begun by itself between turns; null when there is none. */
  wokenFor: TurnOrigin | null = null
}

/**
 * The agent child of a conversation, and its replacement by the next one. Only the methods change the fields:
 * `SessionState` holds this as `Readonly`.
 */
export class ChildState {
  child: AgentHandle | null = null
  /** Stays after the child's end, since its background work is stored under this id. */
  childId: string | null = null
  /** Increases whenever a child is attached or detached, so that callbacks of an earlier child can be ignored. */
  gen = 0
  /** Whether the child is being replaced. The conversation keeps its slot meanwhile. */
  switching = false
  /** Resolves when every detached child has ended. */
  leaving: Promise<unknown> = Promise.resolve()
  #run = new ChildRun()
  readonly #liveNetworkAgents = new Set<string>()
  #connectionsTimer: Timer | null = null

  get run(): Readonly<ChildRun> {
    return this.#run
  }

  /** Running sub-agents and workflows whose origin is not the person. */
  get liveNetworkAgents(): ReadonlySet<string> {
    return this.#liveNetworkAgents
  }

  attach(child: AgentHandle): void {
    this.child = child
    this.childId = randomUUID()
    this.gen++
    this.switching = false
  }

  /** Forgets the child, except `childId`, under which its background work is stored. */
  detach(clock: Clock): void {
    if (this.#connectionsTimer) clock.clearTimeout(this.#connectionsTimer)
    this.#connectionsTimer = null
    this.child = null
    this.gen++
    this.#run = new ChildRun()
    this.#liveNetworkAgents.clear()
  }

  setSwitching(on: boolean): void {
    this.switching = on
  }

  trackDetachedChild(ended: Promise<unknown>): void {
    this.leaving = Promise.all([this.leaving, ended])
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
    this.#liveNetworkAgents.add(id)
  }

  networkAgentEnded(id: string): void {
    this.#liveNetworkAgents.delete(id)
  }

  /** The timer is cleared when the child is detached. */
  setConnectionsTimer(timer: Timer | null): void {
    this.#connectionsTimer = timer
  }
}

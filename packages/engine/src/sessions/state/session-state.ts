import type {
  Approval,
  ConversationKind,
  Feature,
  Phase,
  ProviderId,
  SessionView,
  TodoItem,
} from '@pelmoria/contract'
import type { AgentEvent, AgentHandle } from '../../agents'
import {
  type CheckedConversation,
  callerOrigin,
  isWatched,
  originName,
  outlivesAgents,
  type TurnOrigin,
} from '../../approvals'
import type { Timer } from '../../core'
import type { Conversation } from '../conversation'
import type { CodeMode } from '../modes/mode-columns'
import { lackedFeatures } from '../modes/provider-features'
import type { SessionDeps, ToolCheck } from '../session-deps'
import type { Handoff } from '../tables'
import type { AppTools } from './app-tools'
import { ChildState } from './child-state'
import type { Connections } from './connections'
import { HistoryState } from './history-state'
import { MessageQueue } from './message-queue'
import type { NoteTurn } from './note-turn'
import { findOrAddRow, SessionRecord } from './session-record'
import type { HeldMessage, LimitWait, ResetWait, TurnEnd, TurnRecord } from './turn-record'
import { WakePlans } from './wake-plans'

/** The state of a conversation. The functions of this area work on it. */
export abstract class SessionState {
  // Declared here since the functions behind these members import this file.
  /** This conversation as hooks and the permission check get it. */
  abstract readonly conversation: Conversation & CheckedConversation
  /** Decides about the agent's tool calls. */
  abstract check: ToolCheck
  abstract view(): SessionView
  abstract onEvent(event: AgentEvent): void
  abstract onExit(): void
  abstract waitForReset(wait: ResetWait): void
  abstract armHandoff(): void
  abstract clearHandoffWait(): void
  abstract handoffTurnEnded(end: TurnEnd): void
  abstract endStall(): void

  // Five objects own parts of the state. Other code changes them only through their methods, except `queue.missed`.
  readonly record: Readonly<SessionRecord>
  readonly childState: Readonly<ChildState> = new ChildState()
  queue = new MessageQueue()
  historyState: HistoryState
  readonly wakePlans: WakePlans

  /** Whether a room's conversation works in the folder of a linked project. */
  checkout = false
  /** Set when the conversation is closed. Nothing starts after that. */
  closed = false

  phase: Phase = 'idle'
  turn: TurnRecord | null = null
  /** The tool that the agent is using now. */
  tool: { name: string; input: unknown } | null = null
  limitWait: LimitWait | null = null
  /** Set while the first message is judged for code mode. No agent runs yet. */
  judging: { timer: Timer } | null = null
  readonly turnEndListeners = new Set<(end: TurnEnd) => void>()
  /** The state of the handoff to a new conversation; null before one has begun. */
  handoff: Handoff | null
  /** Set while an announced handoff waits for its time. */
  handoffDue: { at: number; timer: Timer } | null = null
  noteTurn: NoteTurn | null = null
  /** The handoff note of the conversation that this one continues; null once the agent has it. */
  handoffSeed: string | null
  /** After a handoff: the new conversation must still begin its first turn by itself. */
  handoffStartOwed: boolean
  quietTimer: Timer | null = null
  /** Whether the agent has sent no event for half an hour. */
  quiet = false
  /** Whether tool calls of the agent are still running. */
  runsTools = false
  idleTimer: Timer | null = null

  /** The `gen` of the latest child that was asked to continue interrupted work. */
  resumedGen: number | null = null
  /**
   * When the child was started: whether it could use our own tools, and the tool servers and apps that it could get.
   */
  childTools: { app: boolean; offers: readonly string[] } = { app: true, offers: [] }
  /** The folder in which the child was started. */
  childCwd = ''
  slashCommands: string[] = []
  connections: Connections | null = null
  appTools: AppTools | null = null

  /** When the child's background tasks last changed. */
  ownWorkAt = 0
  /** When the child last finished work that it had begun by itself. */
  ownTurnEndedAt = 0

  /** Names of the tools that the latest turns used, by turn id. */
  readonly turnTools = new Map<string, string[]>()
  /** Null until it is first read. */
  todoList: TodoItem[] | null = null
  /** Resolves when all reads of the to-do list so far have ended. */
  todosRead: Promise<void> = Promise.resolve()

  constructor(
    readonly key: string,
    readonly kind: ConversationKind,
    private folder: string,
    readonly deps: SessionDeps,
  ) {
    const row = findOrAddRow(deps.tables, key, kind, folder)
    this.record = new SessionRecord(key, deps.tables, row)
    this.historyState = new HistoryState(key, deps.tables)
    this.wakePlans = new WakePlans(deps.clock)
    this.handoff = kind === 'project' ? deps.tables.handoffs.get(key) : null
    this.handoffSeed = row.handoff_note
    this.handoffStartOwed = row.handoff_autostart === 1
  }

  /** The folder in which the conversation works. */
  get cwd(): string {
    return this.folder
  }

  /** Updates the folder after the project's was moved or renamed. */
  moveTo(folder: string): void {
    this.historyState.folderMoved(this.folder, folder)
    this.folder = folder
  }

  get child(): AgentHandle | null {
    return this.childState.child
  }

  /** Changes whenever an agent child starts or leaves, so that callbacks of an earlier child can be ignored. */
  get gen(): number {
    return this.childState.gen
  }

  get liveNetworkAgents(): ReadonlySet<string> {
    return this.childState.liveNetworkAgents
  }

  get projectId(): string | null {
    return this.record.projectId
  }

  get accountId(): string | null {
    return this.record.accountId
  }

  get providerId(): ProviderId {
    return this.record.providerId
  }

  get providerModel(): string | null {
    return this.record.providerModel
  }

  get providerSessionId(): string | null {
    return this.record.providerSessionId
  }

  get code(): Readonly<CodeMode> {
    return this.record.code
  }

  get betaOn(): boolean {
    return this.record.betaOn
  }

  get title(): string | null {
    return this.record.title
  }

  get updatedAt(): number {
    return this.record.updatedAt
  }

  get createdFiles(): readonly string[] {
    return this.historyState.createdFiles
  }

  get lastNetwork(): TurnOrigin {
    return this.historyState.lastNetwork
  }

  /** The origin of the work that the agent has begun by itself between turns; null when there is none. */
  get wokenFor(): TurnOrigin | null {
    return this.childState.run.wokenFor
  }

  /** The origins of background tasks that do not work for the person, by their ids. */
  get networkAgents(): ReadonlyMap<string, TurnOrigin> {
    return this.historyState.networkAgents
  }

  get knownAgents(): ReadonlySet<string> {
    return this.historyState.knownAgents
  }

  get busy(): boolean {
    return this.turn !== null
  }

  get busyNow(): boolean {
    return this.phase !== 'idle' || this.backgroundTasks > 0
  }

  /**
   * Whether a message can begin a turn now. Also true while the agent has answered and only waits for background
   * sub-agents, which may take hours.
   */
  get canBeginTurn(): boolean {
    const waitsForOthers = this.hasChild && this.childState.run.background.length > 0
    return !this.turn && (this.phase === 'idle' || waitsForOthers)
  }

  get held(): number {
    return this.queue.heldCount
  }

  /**
   * Whether work could start now and only a free slot for its agent is missing. A wait for a usage limit has no timer
   * once the limit is over.
   */
  get waitsForSlot(): boolean {
    return this.queue.waitingSlot || this.limitWait?.timer === null
  }

  get hasChild(): boolean {
    return this.child !== null
  }

  /** Whether the conversation counts towards the agents that may run at once. */
  get holdsSlot(): boolean {
    return this.hasChild || this.childState.switching || this.judging !== null
  }

  /** Whether the conversation's child counts towards the limit of children. Such a child is closed when it is idle. */
  get usesSlots(): boolean {
    return this.kind === 'project' || this.kind === 'room'
  }

  get isThread(): boolean {
    return this.deps.isThread?.(this.key) === true
  }

  get personsCoordinator(): string | null {
    const thread = this.deps.tables.threads.of(this.key)
    return thread?.origin === originName('coordinated') ? thread.coordinator : null
  }

  /** Whether the conversation is a thread that was not removed. Its coordinator may have been removed. */
  get isLiveThread(): boolean {
    return this.deps.tables.threads.of(this.key)?.removedAt === null
  }

  get mayCoordinate(): boolean {
    return this.kind === 'project' && this.deps.tables.threads.of(this.key) === null
  }

  /** The id of the child while it lives. */
  get liveChild(): string | null {
    return this.child && this.childState.childId
  }

  /**
   * The number of tasks that the agent runs outside turns. Work that belongs to no task, such as a report that is due,
   * counts as one.
   */
  get backgroundTasks(): number {
    const { background, cliRunning, reportDue } = this.childState.run
    if (background.length > 0) return background.length
    return !this.turn && (cliRunning || reportDue) ? 1 : 0
  }

  /** The current origin: the least trusted one of the turn and the agents at work. */
  get origin(): TurnOrigin {
    return callerOrigin(this)
  }

  get ownerTagged(): readonly string[] {
    return this.turn?.tagged ?? []
  }

  /** The approval cards for which agents wait. */
  get cards(): Approval[] {
    return this.deps.approvals.pending(this.key).filter((card) => !outlivesAgents(card))
  }

  /**
   * Whether the agent has made no progress for half an hour: it waits for the person, or hangs in a turn that nobody
   * watches.
   */
  get isStalled(): boolean {
    if (!this.quiet) return false
    if (this.cards.length > 0) return true
    const { turn, childState } = this
    const runs = this.runsTools || childState.run.background.length > 0
    return turn !== null && !turn.interrupted && !isWatched(turn.network) && !runs
  }

  hasWork(matches: (work: Pick<HeldMessage, 'tag' | 'network'>) => boolean): boolean {
    return (this.turn !== null && !this.isStalled && matches(this.turn)) || this.queue.heldTexts.some(matches)
  }

  hasTag(tag: string): boolean {
    return this.turn?.tag === tag || this.queue.heldTexts.some((held) => held.tag === tag)
  }

  isHeld(msgId: string): boolean {
    return this.queue.heldTexts.some((held) => held.msgId === msgId)
  }

  get workflowOn(): boolean {
    const { workflowSetting, workflowAutoOn } = this.record
    return workflowSetting === 'on' || (workflowSetting === 'auto' && workflowAutoOn)
  }

  startedAt(): number | null {
    return this.historyState.startedAt()
  }

  lastTurnFailed(): boolean {
    return this.historyState.lastTurnFailed()
  }

  /** Whether a child that starts now could use the app's tools. */
  appToolsNow(): boolean {
    const { providerId, cwd, deps } = this
    return providerId === 'claude' || deps.appToolsNow?.(providerId, cwd) !== false
  }

  /** Whether the agent has planned to wake itself up, which needs a running child. */
  get plansToWake(): boolean {
    return this.plansLostWithChild || (this.hasChild && this.wakePlans.hasCronJobs)
  }

  /**
   * Whether a "ScheduleWakeup" is pending, which would be lost with this child. Jobs of "CronCreate" are restored with
   * the agent session.
   */
  get plansLostWithChild(): boolean {
    return this.hasChild && this.wakePlans.wakesSoon
  }

  /**
   * Whether to replace the child because a new one would get other tools, for example after the person has linked an
   * account.
   */
  get toolsChanged(): boolean {
    if (this.plansLostWithChild) return false
    const { app, offers } = this.childTools
    const offersNow = this.deps.offersNow?.(this.conversation) ?? []
    return this.appToolsNow() !== app || offersNow.some((name) => !offers.includes(name))
  }

  /** The features that the conversation's agent lacks now. They can change with its tools. */
  lacksNow(): Feature[] {
    return lackedFeatures(this.providerId, this.hasChild ? this.childTools.app : this.appToolsNow())
  }

  lacks(feature: Feature): boolean {
    return this.lacksNow().includes(feature)
  }

  log(kind: string, detail: object): void {
    this.deps.log(kind, this.key, detail)
  }

  emitPhase(): void {
    const { key, phase, held, backgroundTasks, deps } = this
    deps.emit({ type: 'phase', sessionKey: key, phase, held, background: backgroundTasks })
  }

  refreshView(): void {
    // The pages have dropped a removed conversation, and this event would add it again.
    if (this.kind === 'project' && !this.closed)
      this.deps.emit({ type: 'session.changed', session: this.view() })
  }
}

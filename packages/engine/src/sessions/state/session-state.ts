import type {
  Approval,
  ConversationKind,
  Feature,
  ModeSetting,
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
import { SessionRecord, storedRow } from './session-record'
import type { HeldMessage, LimitWait, ResetWait, TurnEnd, TurnRecord } from './turn-record'
import { WakePlans } from './wake-plans'

/** The state of a conversation. The functions of this area work on it, and `Session` joins them to it. */
export abstract class SessionState {
  // The calls that go upward, to functions that themselves import the callers.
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
  abstract makeWay(): void

  // The five owners: only their own methods change what they hold.
  readonly record: SessionRecord
  readonly childState = new ChildState()
  queue = new MessageQueue()
  historyState: HistoryState
  readonly wakePlans: WakePlans

  /** A room conversation that works in a linked project folder. */
  checkout = false
  /** Set for good when the conversation is closed: nothing starts any more. */
  closed = false

  phase: Phase = 'idle'
  turn: TurnRecord | null = null
  /** The tool that the agent uses right now. */
  tool: { name: string; input: unknown } | null = null
  limitWait: LimitWait | null = null
  /** The first message is being judged for the code mode, and no agent runs yet. */
  judging: { timer: Timer } | null = null
  readonly turnEndListeners = new Set<(end: TurnEnd) => void>()
  /** How the conversation went on in a new one; null while it has not come to that. */
  handoff: Handoff | null
  /** It is about to, unless somebody has something to say here. */
  handoffDue: { at: number; timer: Timer } | null = null
  noteTurn: NoteTurn | null = null
  /** The note of the conversation that this one carries on, until the agent has it. */
  handoffSeed: string | null
  /** The agent has to begin by itself with that note. */
  handoffStartOwed: boolean
  quietTimer: Timer | null = null
  /** The agent has shown nothing for half an hour. */
  quiet = false
  /** The agent has called tools whose results are still to come. */
  runsTools = false
  idleTimer: Timer | null = null

  /** The latest child that was asked to carry on cut work, by its `gen`. */
  askedToGoOn: number | null = null
  /** The child was started with the app's tools. */
  childAppTools = true
  /** What there was for the child when it was started. */
  childOffers: readonly string[] = []
  /** The folder that the child was started in. */
  childCwd = ''
  slashCommands: string[] = []
  connections: Connections | null = null
  appTools: AppTools | null = null

  /** When the child's work outside turns last changed. */
  ownWorkAt = 0
  /** When the child last finished something that it had begun by itself. */
  ownTurnEndedAt = 0

  /** Names of the tools that the latest turns used. */
  readonly turnTools = new Map<string, string[]>()
  /** Null until first read. */
  todoList: TodoItem[] | null = null
  /** Done once every reading of the list so far has ended. */
  todosRead: Promise<void> = Promise.resolve()

  constructor(
    readonly key: string,
    readonly kind: ConversationKind,
    private folder: string,
    readonly deps: SessionDeps,
  ) {
    const row = storedRow(deps.tables, key, kind, folder)
    this.record = new SessionRecord(key, deps.tables, row)
    this.historyState = new HistoryState(key, deps.tables)
    this.wakePlans = new WakePlans(deps.clock)
    this.handoff = kind === 'project' ? deps.tables.handoffs.get(key) : null
    this.handoffSeed = row.handoff_note
    this.handoffStartOwed = row.handoff_autostart === 1
  }

  /** The folder that it works in. */
  get cwd(): string {
    return this.folder
  }

  /** That of a project may get another name or place. */
  moveTo(folder: string): void {
    this.historyState.folderMoved(this.folder, folder)
    this.folder = folder
  }

  get heldTexts(): readonly HeldMessage[] {
    return this.queue.heldTexts
  }

  get waitingSlot(): boolean {
    return this.queue.waitingSlot
  }

  get child(): AgentHandle | null {
    return this.childState.child
  }

  get gen(): number {
    return this.childState.gen
  }

  get switching(): boolean {
    return this.childState.switching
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

  get workflowSetting(): ModeSetting {
    return this.record.workflowSetting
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

  get contextTokens(): number | null {
    return this.historyState.contextTokens
  }

  get lastNetwork(): TurnOrigin {
    return this.historyState.lastNetwork
  }

  get wokenFor(): TurnOrigin | null {
    return this.childState.wokenFor
  }

  get lastTag(): string | null {
    return this.historyState.lastTag
  }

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
   * A message can begin its turn at once. That is so too while the agent, after its answer, does nothing but wait for
   * sub-agents in the background, which may take hours.
   */
  get takesTurn(): boolean {
    const waitsForOthers = this.hasChild && this.childState.background.length > 0
    return !this.turn && (this.phase === 'idle' || waitsForOthers)
  }

  get held(): number {
    return this.queue.held
  }

  get waiting(): boolean {
    return this.waitingSlot || this.limitWait?.timer === null
  }

  get hasChild(): boolean {
    return this.child !== null
  }

  /** Counts as one of the agents that run at once. */
  get holdsSlot(): boolean {
    return this.hasChild || this.switching || this.judging !== null
  }

  /** Its idle child is closed to free a slot for other conversations. */
  get usesSlots(): boolean {
    return this.kind === 'project' || this.kind === 'room'
  }

  get isThread(): boolean {
    return this.deps.isThread?.(this.key) === true
  }

  /** It was opened as a thread, even if its coordinator is gone. */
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

  /** The number of tasks that the agent runs outside turns. */
  get backgroundTasks(): number {
    const { background, cliRunning, reportDue } = this.childState
    if (background.length > 0) return background.length
    return !this.turn && (cliRunning || reportDue) ? 1 : 0
  }

  /** Whom the conversation acts for now, its agents at work included. */
  get origin(): TurnOrigin {
    return callerOrigin(this)
  }

  get ownerTagged(): readonly string[] {
    return this.turn?.tagged ?? []
  }

  /** The cards for whose answer its agents wait. */
  get cards(): Approval[] {
    return this.deps.approvals.pending(this.key).filter((card) => !outlivesAgents(card))
  }

  /** For half an hour its agent has waited for the person, or hung in a turn that nobody watches. */
  get standsStill(): boolean {
    if (!this.quiet) return false
    if (this.cards.length > 0) return true
    const { turn, childState } = this
    const runs = this.runsTools || childState.background.length > 0
    return turn !== null && !turn.interrupted && !isWatched(turn.network) && !runs
  }

  hasWork(matches: (work: Pick<HeldMessage, 'tag' | 'network'>) => boolean): boolean {
    return (this.turn !== null && !this.standsStill && matches(this.turn)) || this.heldTexts.some(matches)
  }

  hasTag(tag: string): boolean {
    return this.turn?.tag === tag || this.heldTexts.some((held) => held.tag === tag)
  }

  isHeld(msgId: string): boolean {
    return this.heldTexts.some((held) => held.msgId === msgId)
  }

  get workflowOn(): boolean {
    return this.workflowSetting === 'on' || (this.workflowSetting === 'auto' && this.record.workflowAutoOn)
  }

  startedAt(): number | null {
    return this.historyState.startedAt()
  }

  lastTurnFailed(): boolean {
    return this.historyState.lastTurnFailed()
  }

  /** Whether a child started now would reach the app's tools. */
  appToolsNow(): boolean {
    const { providerId, cwd, deps } = this
    return providerId === 'claude' || deps.appToolsNow?.(providerId, cwd) !== false
  }

  /** The child has planned to look at something later, which would never come without it. */
  get plansToWake(): boolean {
    return this.plansLostWithChild || (this.hasChild && this.wakePlans.hasChecks)
  }

  /** The same, when the next child would know nothing of it. Checks at set times come back with the record. */
  get plansLostWithChild(): boolean {
    return this.hasChild && this.wakePlans.wakesSoon
  }

  /** Whether a child should make room for one with other tools, as after the person has linked an account. */
  get toolsChanged(): boolean {
    if (this.plansLostWithChild) return false
    const offers = this.deps.offersNow?.(this.conversation) ?? []
    return (
      this.appToolsNow() !== this.childAppTools || offers.some((name) => !this.childOffers.includes(name))
    )
  }

  lacksNow(): Feature[] {
    return lackedFeatures(this.providerId, this.hasChild ? this.childAppTools : this.appToolsNow())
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
    // The pages have forgotten a conversation that was removed.
    if (this.kind === 'project' && !this.closed)
      this.deps.emit({ type: 'session.changed', session: this.view() })
  }
}

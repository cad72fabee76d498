import type { ProviderId, SessionBrief, TodoItem } from '@pelmoria/contract'
import type { AccountStore } from '../accounts'
import type { CodeAnswer, CodeQuestion } from '../agent-jobs'
import type { AgentChildOptions, AgentHandle } from '../agents'
import type { ApprovalStore, CheckedConversation, PermissionCheck } from '../approvals'
import type { AttachmentStore } from '../attachments'
import type { Clock, Emit, Log } from '../core'
import type { Conversation } from './conversation'
import type { HandoffDeps } from './handoff/handoff-deps'
import type { TurnEnd } from './state/turn-record'
import type { SessionTables } from './tables'

/** What the agent child and the stop button need of a conversation's permission check. */
export interface ToolCheck
  extends Pick<AgentChildOptions, 'canUseTool' | 'refuseTool' | 'askTool' | 'runsUnasked' | 'unaskedTurn'> {
  /** The consent for a call that reached one of our own tool servers from outside the agent program's control. */
  decideFor: PermissionCheck['decideFor']
  confirm: PermissionCheck['confirm']
  /** Closes the cards that wait for the person. */
  closeApprovals(): void
  passOverQuestions(): void
  /** Has the agents go on without an answer to their cards. False when they wait for none. */
  makeWay(): boolean
  automationChangeRefusal(): string | null
}

/** What a conversation gets from outside. Optional members belong to services that may be absent. */
export interface SessionDeps {
  /** The stored conversations; made once for the database with `sessionTables`. */
  tables: SessionTables
  clock: Clock
  emit: Emit
  log: Log
  approvals: Pick<ApprovalStore, 'pending' | 'raiseLate'>
  attachments: AttachmentStore
  /** Makes the check for one conversation's tool calls. A new one remembers no earlier consent. */
  permissionCheck(conversation: CheckedConversation): ToolCheck
  /** Starts an agent child; throws `ProviderRefusal` when the provider cannot run here. */
  startChild(options: AgentChildOptions, provider: ProviderId, key: string, appTools: boolean): AgentHandle
  accounts: AccountStore
  /** Login folder of the person's own agent program. */
  ownAccountDir: string
  onChildCount(delta: 1 | -1): void
  /** Whether one more agent child may run now; false makes the start wait. */
  mayStart(conversation: Conversation): boolean
  /** A slot may have come free. */
  onIdle(): void
  /** The application is about to end, and with it maybe the whole system, which ends the agent programs too. */
  ending?(): boolean
  /** Options that only the engine can fill in: tool servers, environment, settings. */
  childExtras?(conversation: Conversation): Partial<AgentChildOptions>
  childEnded?(key: string): void
  appToolsNow?(provider: ProviderId, cwd: string): boolean
  /** The names of all that a new agent of the conversation could have, whatever the person has turned off. */
  offersNow?(conversation: Conversation): string[]
  /** The to-do list that the agent program keeps for one of its sessions; null when there is none to read. */
  readTodos?(providerSessionId: string): Promise<TodoItem[] | null>
  /** A tool call in one line. */
  toolSummary(tool: string, input: unknown): string
  /** What the agent program wrote down of a sub-agent of one of its sessions. */
  readSubagent?(providerSessionId: string, id: string): Promise<unknown>
  /** Finds out whether the first message of a conversation asks for code work. */
  judgeCode?(question: CodeQuestion): Promise<CodeAnswer>
  /** Why the agent program of this PC cannot run in code mode, or null. */
  codeModeBlocked?(): string | null
  /** Whether an agent session ran in code mode; null while its record does not tell. */
  transcriptCodeMode?(providerSessionId: string): Promise<boolean | null>
  briefOf?(key: string): SessionBrief | null
  /** Whether the conversation gets its work from a coordinator. */
  isThread?(key: string): boolean
  /** The text as the agent gets it. */
  forAi?(text: string, conversation: Conversation): string
  /** Without it long conversations just grow. */
  handoff?: HandoffDeps
  turnEnded?(conversation: Conversation, end: TurnEnd): void
  /** As `turnEnded`, for what the agent tells of work that it had left in the background. */
  toldLater?(conversation: Conversation, end: TurnEnd): void
  saidOutsideTurn?(key: string): void
}

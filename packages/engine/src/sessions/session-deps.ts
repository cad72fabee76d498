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

/** A conversation's permission check, or a replacement in tests. */
export type ToolCheck = Pick<PermissionCheck, keyof PermissionCheck>

/** Services that a conversation uses. */
export interface SessionDeps {
  /** The stored conversations; made once for the database with `sessionTables`. */
  tables: SessionTables
  clock: Clock
  emit: Emit
  log: Log
  approvals: Pick<ApprovalStore, 'pending' | 'raiseLate'>
  attachments: AttachmentStore
  /** Creates the permission check of one conversation. A new check remembers no earlier consent. */
  permissionCheck(conversation: CheckedConversation): ToolCheck
  /** Starts an agent child; throws `ProviderRefusal` when the provider cannot run here. */
  startChild(options: AgentChildOptions, provider: ProviderId, key: string, appTools: boolean): AgentHandle
  accounts: AccountStore
  /** Login folder of the person's own agent program. */
  ownAccountDir: string
  onChildCount(delta: 1 | -1): void
  /** Whether another agent child may start now. If not, the message waits for a slot. */
  mayStart(conversation: Conversation): boolean
  /** Called when a slot for an agent child may be free. */
  onIdle(): void
  /** Whether the application is about to end, perhaps because the system shuts down and ends the agent programs too. */
  ending?(): boolean
  /** Options that only the engine can fill in: tool servers, environment, settings. */
  childExtras?(conversation: Conversation): Partial<AgentChildOptions>
  childEnded?(key: string): void
  appToolsNow?(provider: ProviderId, cwd: string): boolean
  /**
   * The names of all tool servers and apps that a new agent of the conversation could get, including those that the
   * person has turned off.
   */
  offersNow?(conversation: Conversation): string[]
  /** Reads the to-do list that the agent program stores for one of its sessions; null when there is none. */
  readTodos?(providerSessionId: string): Promise<TodoItem[] | null>
  /** Describes a tool call in one line. */
  toolSummary(tool: string, input: unknown): string
  /** Reads the agent program's record of a sub-agent. */
  readSubagent?(providerSessionId: string, id: string): Promise<unknown>
  /** Decides whether the first message of a conversation asks for code work. */
  judgeCode?(question: CodeQuestion): Promise<CodeAnswer>
  /** The reason why this PC's agent program cannot run in code mode, or null. */
  codeModeBlocked?(): string | null
  /** Whether an agent session ran in Claude's code mode; null if it has no transcript. */
  transcriptCodeMode?(providerSessionId: string): Promise<boolean | null>
  briefOf?(key: string): SessionBrief | null
  /** Whether the conversation works for a coordinator. */
  isThread?(key: string): boolean
  /** Returns a message's text with additions that only the agent sees. */
  forAi?(text: string, conversation: Conversation): string
  /** If absent, long conversations are not handed over. */
  handoff?: HandoffDeps
  turnEnded?(conversation: Conversation, end: TurnEnd): void
  /** Like `turnEnded`, for the agent's report on background work. */
  backgroundReported?(conversation: Conversation, end: TurnEnd): void
  saidOutsideTurn?(key: string): void
}

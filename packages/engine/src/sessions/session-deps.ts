import type { ProviderId, TodoItem } from '@pelmoria/contract'
import type { AgentChildOptions, AgentHandle } from '../agents'
import type { ApprovalStore, CheckedConversation } from '../approvals'
import type { Clock, Emit, Log } from '../core'
import type { Session } from './session'
import type { SessionTables } from './tables'
import type { TurnEnd } from './turn-record'

/** What the agent child and the stop button need of a conversation's permission check. */
export interface ToolCheck
  extends Pick<AgentChildOptions, 'canUseTool' | 'refuseTool' | 'askTool' | 'runsUnasked' | 'unaskedTurn'> {
  /** Closes the cards that wait for the person. */
  closeApprovals(): void
}

/** What a conversation gets from outside. Optional members belong to services that may be absent. */
export interface SessionDeps {
  /** The stored conversations; made once for the database with `sessionTables`. */
  tables: SessionTables
  clock: Clock
  emit: Emit
  log: Log
  approvals: Pick<ApprovalStore, 'pending'>
  /** Makes the check for one conversation's tool calls. A new one remembers no earlier consent. */
  permissionCheck(conversation: CheckedConversation): ToolCheck
  /** Starts an agent child; throws `ProviderRefusal` when the provider cannot run here. */
  startChild(options: AgentChildOptions, provider: ProviderId, key: string, appTools: boolean): AgentHandle
  /** Login folder of the person's own agent program. */
  ownAccountDir: string
  onChildCount(delta: 1 | -1): void
  /** Whether one more agent child may run now; false makes the start wait. */
  mayStart(session: Session): boolean
  /** A slot may have come free. */
  onIdle(): void
  /** Options that only the engine can fill in: tool servers, environment, settings. */
  childExtras?(session: Session): Partial<AgentChildOptions>
  childEnded?(key: string): void
  appToolsNow?(provider: ProviderId, cwd: string): boolean
  /** The to-do list that the agent program keeps for one of its sessions; null when there is none to read. */
  readTodos?(providerSessionId: string): Promise<TodoItem[] | null>
  /** The text as the agent gets it. */
  forAi?(text: string, session: Session): string
  turnEnded?(session: Session, end: TurnEnd): void
  saidOutsideTurn?(key: string): void
}

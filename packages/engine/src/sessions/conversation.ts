import type {
  Approval,
  ChatMessage,
  ConversationKind,
  Feature,
  MessageMeta,
  ProviderId,
  SessionView,
  TodoItem,
} from '@pelmoria/contract'
import type { PermissionCheck, TurnOrigin } from '../approvals'
import type { CodeMode } from './modes/mode-columns'
import type { Connections } from './state/connections'
import type { TurnEnd } from './state/turn-record'
import type { TurnTimes } from './tables/turn-rows'
import type { SendOptions } from './turns/send-options'

/**
 * A conversation as the rest of the engine sees it. Add what an area needs by name; nothing here is writable, and
 * the deps, the child and the queue stay inside.
 */
export interface Conversation {
  readonly key: string
  readonly kind: ConversationKind
  readonly cwd: string
  /** A room conversation that works in a linked project folder. */
  readonly checkout: boolean
  readonly projectId: string | null
  readonly title: string | null
  readonly updatedAt: number
  readonly providerId: ProviderId
  /** The agent program's own id of this conversation; null until an agent has begun. */
  readonly providerSessionId: string | null
  /** The account in use; null for the person's own. */
  readonly accountId: string | null
  /** The folder of that account, or of another one while that cannot be used. */
  readonly accountDir: string
  readonly code: Readonly<CodeMode>
  /** The running turn: the work that it belongs to, and when it began. */
  readonly turn: { readonly tag: string | null; readonly at: number } | null
  /** A turn is running. */
  readonly busy: boolean
  /** The agent has background work of its own. */
  readonly workingAlone: boolean
  /** A coordinator gives the conversation its work. */
  readonly isThread: boolean
  /** A project conversation that has never been a thread. */
  readonly mayCoordinate: boolean
  /** Whom the conversation acts for now. */
  readonly origin: TurnOrigin
  /** The projects and computers that the person tagged for the running turn. */
  readonly ownerTagged: readonly string[]
  readonly betaOn: boolean
  /** The model that the person chose; null for the provider's own choice. */
  readonly providerModel: string | null
  readonly todos: TodoItem[]
  /** As the agent announced them at its start. */
  readonly slashCommands: readonly string[]
  /** The files that the agent wrote, as full paths. */
  readonly createdFiles: readonly string[]
  /** The cards for whose answer its agents wait. */
  readonly cards: readonly Approval[]

  /** Stores a message and gives it to the agent when its turn comes. Returns the message's id. */
  send(text: string, options?: SendOptions): string
  /** As `send`, for a message from the team network; `own` when it is from one of the person's computers. */
  receive(text: string, from: string, own: boolean): string
  /** Stores and shows a message without giving it to the agent. */
  post(role: ChatMessage['role'], text: string, meta?: MessageMeta): ChatMessage
  /** Calls the listener at the end of every turn. Returns a function that removes it. */
  onTurnEnd(listener: (end: TurnEnd) => void): () => void
  /** Whether the running turn or a held message has the tag. */
  hasTag(tag: string): boolean
  /** Whether such work waits here or is under way. A turn that would make way for other work does not count. */
  hasWork(matches: (work: { tag: string | null; network: TurnOrigin }) => boolean): boolean
  /** Whether the message still waits for its turn. */
  isHeld(msgId: string): boolean
  /** What the agent, or the sub-agent with this id, has read makes it act for someone less trusted, unless it is watched. */
  raiseOrigin(origin: TurnOrigin, agentId?: string): void
  /** Makes a held message act for someone less trusted. */
  raiseHeld(msgId: string, network: TurnOrigin): void
  /** False when the message was not held. */
  dropHeld(msgId: string): boolean
  /** Up to 50 answers that contain the text, newest first. */
  answersContaining(text: string): string[]
  /** Oldest first, each with the names of its tools as far as they are remembered. */
  latestTurns(count: number): (TurnTimes & { tools: string[] })[]
  rename(title: string): void
  setBeta(on: boolean): void
  view(): SessionView
  /** Sends the current view to the pages. */
  refreshView(): void
  /** Whether the conversation's agent program lacks the feature. */
  lacks(feature: Feature): boolean
  /** The consent for a call that reached one of our tool servers from outside the agent program's control. */
  decideFor: PermissionCheck['decideFor']
  /** Asks the person about something that the agent has not called for. */
  confirm: PermissionCheck['confirm']
  /** Why the running turn may not change the person's automations. */
  automationChangeRefusal(): string | null
  /** Runs the agent's tool for reading and changing its modes. */
  agentModes(input: unknown): Promise<ModesAnswer>
  /** Asks the child for its tool servers; without an answer, returns the last known ones. */
  liveConnections(): Promise<Readonly<Connections> | null>
  reconnectMcp(server: string): Promise<void>
}

/** A conversation for one question of a check, which closes it afterwards. */
export interface CheckConversation extends Pick<Conversation, 'send'> {
  close(): Promise<void>
}

/** The answer to an agent that asks for its modes, or for a change of them. */
export interface ModesAnswer {
  ok: boolean
  text: string
}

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
 * A conversation as the rest of the engine sees it: read-only, and without its dependencies, child and queue. Add a
 * member only when another area needs it.
 */
export interface Conversation {
  readonly key: string
  readonly kind: ConversationKind
  readonly cwd: string
  /** Whether a room's conversation works in the folder of a linked project. */
  readonly checkout: boolean
  readonly projectId: string | null
  readonly title: string | null
  readonly updatedAt: number
  readonly providerId: ProviderId
  /** The agent program's own id of this conversation; null until an agent has started. */
  readonly providerSessionId: string | null
  /** The account in use; null for the person's own. */
  readonly accountId: string | null
  /** The folder of the conversation's account, or of another one while that account cannot be used. */
  readonly accountDir: string
  readonly code: Readonly<CodeMode>
  /** The running turn: when it began, and a tag for what asked for its work, such as an automation. */
  readonly turn: { readonly tag: string | null; readonly at: number } | null
  /** Whether a turn is running. */
  readonly busy: boolean
  /** Whether the agent works in the background or has scheduled a wake-up. */
  readonly workingAlone: boolean
  /** Whether a coordinator gives the conversation its work. */
  readonly isThread: boolean
  /** Whether the conversation may have threads of its own: a project conversation that has never been a thread. */
  readonly mayCoordinate: boolean
  /** Whom the conversation acts for now. The stricter this is, the less runs without asking. */
  readonly origin: TurnOrigin
  /** The projects and computers that the person tagged for the running turn. */
  readonly ownerTagged: readonly string[]
  readonly betaOn: boolean
  /** The model that the person chose; null for the provider's own choice. */
  readonly providerModel: string | null
  readonly todos: TodoItem[]
  /** The slash commands that the agent announced at its start. */
  readonly slashCommands: readonly string[]
  /** The files that the agent wrote, as full paths. */
  readonly createdFiles: readonly string[]
  /** The approval cards for which its agents wait. */
  readonly cards: readonly Approval[]

  /** Stores a message and gives it to the agent when its turn comes. Returns the message's id. */
  send(text: string, options?: SendOptions): string
  /** As `send`, for a message from the team network. `own`: it came from one of the person's own computers. */
  receive(text: string, from: string, own: boolean): string
  /** Stores and shows a message without giving it to the agent. */
  post(role: ChatMessage['role'], text: string, meta?: MessageMeta): ChatMessage
  /** Calls the listener at the end of every turn. Returns a function that removes it. */
  onTurnEnd(listener: (end: TurnEnd) => void): () => void
  /** Whether the running turn or a held message has the tag. */
  hasTag(tag: string): boolean
  /**
   * Whether matching work is held or running. A turn does not count if for half an hour it has waited for the person,
   * or hung while nobody watched.
   */
  hasWork(matches: (work: { tag: string | null; network: TurnOrigin }) => boolean): boolean
  /** Whether the message still waits for its turn. */
  isHeld(msgId: string): boolean
  /**
   * Lowers the trust in the agent's running work after it has read content of that origin; with `agentId`, in that
   * sub-agent's work. Work that the person watches is exempt.
   */
  makeOriginStricter(origin: TurnOrigin, agentId?: string): void
  /** Gives a held message a less trusted origin. */
  raiseHeld(msgId: string, origin: TurnOrigin): void
  /** Stops the agent's work. */
  interrupt(): Promise<unknown>
  /** Removes a held message. False when it was not held. */
  dropHeld(msgId: string): boolean
  /** Up to 50 answers that contain the text, newest first. */
  answersContaining(text: string): string[]
  /** The latest turns, oldest first, each with the names of its tools as far as they are remembered. */
  latestTurns(count: number): (TurnTimes & { tools: string[] })[]
  rename(title: string): void
  setBeta(on: boolean): void
  view(): SessionView
  /** Sends the current view to the pages. */
  refreshView(): void
  /** Whether the conversation's agent program lacks the feature. */
  lacks(feature: Feature): boolean
  /** Decides about a call that reached one of our tool servers without passing the agent program's permission check. */
  decideFor: PermissionCheck['decideFor']
  /** Asks the person about something that is not a tool call of the agent. */
  confirm: PermissionCheck['confirm']
  /** The reason why the running turn may not change the person's automations, or null. */
  automationChangeRefusal(): string | null
  /** Runs the agent's tool that reads the workflow and code modes, and may change the workflow mode. */
  agentModes(input: unknown): Promise<ModesAnswer>
  /** Asks the child for its tool servers; without an answer, returns the last known ones. */
  liveConnections(): Promise<Readonly<Connections> | null>
  reconnectMcp(server: string): Promise<void>
}

/** A conversation in which a check asks one question. The check closes it afterwards. */
export interface CheckConversation extends Pick<Conversation, 'send'> {
  close(): Promise<void>
}

/** The result of the agent's tool for reading and changing its modes. */
export interface ModesAnswer {
  ok: boolean
  text: string
}

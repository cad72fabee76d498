import type { ProviderId } from '../agents/provider'
import type { MessageAttachments } from '../attachments/attachment'
import type { AppView } from './app-view'
import type {
  ChatMessage,
  ConversationHistory,
  EndedTurnStatus,
  ModeSetting,
  Phase,
  SessionView,
  SideItem,
  SubagentView,
  ThreadView,
  TodoItem,
} from './conversation'
import type { LeftOut, ListRange } from './list'

/** What the person tagged in a message, besides attachments. */
interface MessageTags {
  /** Ids of projects. */
  projects?: string[]
  /** Ids of other computers in the team network. */
  computers?: string[]
  /** The sub-agent to which the agent should forward the message. */
  subagent?: { id: string; title: string }
}

/** Which of a project's conversations to return; all by default. An older PC always returns all. */
export interface SessionListParams extends ListRange {
  projectId: string
  /** The key of the only conversation to return. */
  only?: string
}

export interface SessionMethods {
  /** With a `limit`, only the conversations that the project's list draws. `rest` then counts the others, if any. */
  'session.list': (p: SessionListParams) => { sessions: SessionView[]; rest?: LeftOut }
  'session.create': (p: { projectId: string }) => { session: SessionView }
  'session.send': (p: { key: string; text: string; now?: boolean } & MessageAttachments & MessageTags) => {
    messageId: string
    /** The number of attached files. */
    files: number
  }
  /** The newest messages, or the newest before the message with the id `before`. */
  'session.history': (p: { key: string; limit?: number; before?: string }) => ConversationHistory
  'session.interrupt': (p: { key: string; takeBack?: boolean }) => { ok: true; taken?: string[] }
  'session.rename': (p: { key: string; title: string }) => { session: SessionView }
  'session.setProvider': (p: { key: string; provider: ProviderId }) => { session: SessionView }
  /** Gemini only; with null the agent chooses the model. */
  'session.setModel': (p: { key: string; model: string | null }) => { session: SessionView }
  'session.archive': (p: { key: string; archived: boolean }) => { session: SessionView }
  'session.remove': (p: { key: string }) => { ok: true }
  /** A sub-agent with its whole conversation, for its own screen. */
  'session.subagent': (p: { key: string; id: string }) => { subagent: SubagentView; messages: ChatMessage[] }
  /** The conversations that work for this one (its threads), in the order in which they were opened. */
  'session.threads': (p: { key: string }) => { threads: ThreadView[] }
}

/** The conversation with the built-in assistant. */
export interface AssistantMethods {
  'zun.send': (p: { text: string; now?: boolean } & MessageAttachments) => {
    messageId: string
    files: number
  }
  /**
   * `before` is a message's id, or "" for the end. The history continues into earlier conversations that were put
   * aside.
   */
  'zun.history': (p: { limit?: number; before?: string }) => ConversationHistory
  'zun.new': (p: object) => { ok: boolean }
  'turn.interrupt': (p: { takeBack?: boolean }) => { ok: true; taken?: string[] }
}

/** The settings beside the message box. */
export interface SessionControlMethods {
  'session.setWorkflowSetting': (p: { key: string; setting: ModeSetting }) => { session: SessionView }
  'session.setWorkflowMode': (p: { key: string; on: boolean }) => { session: SessionView }
  'session.setCodeSetting': (p: { key: string; setting: ModeSetting }) => { session: SessionView }
  'session.setCodeMode': (p: { key: string; on: boolean }) => { session: SessionView }
  'session.setBeta': (p: { key: string; on: boolean }) => { session: SessionView }
  /** Changes nothing: every project conversation that is not a thread itself can have threads. */
  'session.setCoordinator': (p: { key: string }) => { session: SessionView }
  /**
   * The reply to the announcement that the work continues in a new conversation: start it now, or cancel it for good.
   */
  'session.handoff': (p: { key: string; action: 'now' | 'skip' }) => { session: SessionView }
}

interface ConversationSettings {
  /** Archive unused conversations automatically. */
  autoHide: boolean
  /** Continue long conversations in new ones automatically. */
  handoffAuto: boolean
  /** For how many days the Claude program keeps its session logs. */
  transcriptDays: number
}

export interface ConversationSettingMethods {
  'sessions.settings': (p: object) => ConversationSettings
  'sessions.setSettings': (p: { autoHide?: boolean; handoffAuto?: boolean }) => ConversationSettings
}

/** Briefs and side questions. Both are about a conversation but add no message to it. */
export interface AsideMethods {
  /** Starts writing the conversation's brief; it arrives with "session.changed". */
  'session.brief': (p: { key: string }) => { ok: true }
  /** `ready`: the conversation has content to ask about. */
  'session.sides': (p: { key: string }) => { items: SideItem[]; ready: boolean }
  'session.side': (p: { key: string; question: string }) => { item: SideItem }
}

/** Requests from the views of tool servers. The conversation's agent forwards them to the server. */
export interface AppViewMethods {
  'app.resource': (p: { sessionKey: string; server: string; uri: string }) => AppView
  /** Waits for the person's approval if the conversation's settings require one. */
  'app.call': (p: { sessionKey: string; server: string; tool: string; arguments?: object }) => {
    result: object
  }
}

export interface SessionEvents {
  'turn.started': { sessionKey: string }
  'turn.activity': { sessionKey: string; text: string }
  'turn.ended': { sessionKey: string; status: EndedTurnStatus }
  message: { sessionKey: string; message: ChatMessage }
  'message.removed': { sessionKey: string; id: string }
  phase: { sessionKey: string; phase: Phase; held: number; background: number }
  'session.changed': { session: SessionView }
  'session.removed': { key: string }
  'session.cleared': { sessionKey: string }
  'session.todos': { sessionKey: string; todos: TodoItem[] }
  'side.changed': { sessionKey: string; item: SideItem }
}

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

/** What the person's message is about, beside what goes with it. */
interface MessageTags {
  /** Ids of projects. */
  projects?: string[]
  /** Ids of other computers in the team network. */
  computers?: string[]
  /** The sub-agent that the agent shall pass the message on to. */
  subagent?: { id: string; title: string }
}

/** Which of a project's conversations are asked for: all of them, unless it says otherwise. An older PC sends all. */
export interface SessionListParams extends ListRange {
  projectId: string
  /** Just this one. */
  only?: string
}

export interface SessionMethods {
  /** With a `limit`, what the project's list draws; `rest` then counts what it leaves out, if anything. */
  'session.list': (p: SessionListParams) => { sessions: SessionView[]; rest?: LeftOut }
  'session.create': (p: { projectId: string }) => { session: SessionView }
  'session.send': (p: { key: string; text: string; now?: boolean } & MessageAttachments & MessageTags) => {
    messageId: string
    /** How many files went with it. */
    files: number
  }
  /** The newest messages, or with the id of a message the newest of those before it. */
  'session.history': (p: { key: string; limit?: number; before?: string }) => ConversationHistory
  'session.interrupt': (p: { key: string; takeBack?: boolean }) => { ok: true; taken?: string[] }
  'session.rename': (p: { key: string; title: string }) => { session: SessionView }
  'session.setProvider': (p: { key: string; provider: ProviderId }) => { session: SessionView }
  /** Gemini only; null leaves the choice to the agent. */
  'session.setModel': (p: { key: string; model: string | null }) => { session: SessionView }
  'session.archive': (p: { key: string; archived: boolean }) => { session: SessionView }
  'session.remove': (p: { key: string }) => { ok: true }
  /** A sub-agent with all that it was asked and did, for its own screen. */
  'session.subagent': (p: { key: string; id: string }) => { subagent: SubagentView; messages: ChatMessage[] }
  /** The conversations that work for this one, in the order in which they were opened. */
  'session.threads': (p: { key: string }) => { threads: ThreadView[] }
}

/** The conversation with the built-in assistant. */
export interface AssistantMethods {
  'zun.send': (p: { text: string; now?: boolean } & MessageAttachments) => {
    messageId: string
    files: number
  }
  /** What stands before the first message is that of the conversations that were put aside; "" asks for the latest. */
  'zun.history': (p: { limit?: number; before?: string }) => ConversationHistory
  'zun.new': (p: object) => { ok: boolean }
  'turn.interrupt': (p: { takeBack?: boolean }) => { ok: true; taken?: string[] }
}

/** What the person sets beside the message box. */
export interface SessionControlMethods {
  'session.setWorkflowSetting': (p: { key: string; setting: ModeSetting }) => { session: SessionView }
  'session.setWorkflowMode': (p: { key: string; on: boolean }) => { session: SessionView }
  'session.setCodeSetting': (p: { key: string; setting: ModeSetting }) => { session: SessionView }
  'session.setCodeMode': (p: { key: string; on: boolean }) => { session: SessionView }
  'session.setBeta': (p: { key: string; on: boolean }) => { session: SessionView }
  /** Changes nothing: every conversation of a project that works for no other one can have threads. */
  'session.setCoordinator': (p: { key: string }) => { session: SessionView }
  /** Answers the offer to go on in a new conversation: at once, or not from this one. */
  'session.handoff': (p: { key: string; action: 'now' | 'skip' }) => { session: SessionView }
}

interface ConversationSettings {
  /** Conversations that nobody uses are archived. */
  autoHide: boolean
  /** Long conversations go on in new ones. */
  handoffAuto: boolean
  /** How long the Claude program keeps its records of conversations. */
  transcriptDays: number
}

export interface ConversationSettingMethods {
  'sessions.settings': (p: object) => ConversationSettings
  'sessions.setSettings': (p: { autoHide?: boolean; handoffAuto?: boolean }) => ConversationSettings
}

/** Briefs and side questions: they are about a conversation and add no message to it. */
export interface AsideMethods {
  /** Has the conversation's brief written; it arrives with the view. */
  'session.brief': (p: { key: string }) => { ok: true }
  /** `ready`: there is something to ask about. */
  'session.sides': (p: { key: string }) => { items: SideItem[]; ready: boolean }
  'session.side': (p: { key: string; question: string }) => { item: SideItem }
}

/** What the views of tool servers ask for, through the agent of their conversation. */
export interface AppViewMethods {
  'app.resource': (p: { sessionKey: string; server: string; uri: string }) => AppView
  /** Waits for the person's consent where the conversation asks for it. */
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

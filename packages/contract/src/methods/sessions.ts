import type { ProviderId } from '../agents/provider'
import type { MessageAttachments } from '../attachments/attachment'
import type {
  ChatMessage,
  ConversationHistory,
  SessionView,
  SubagentView,
  ThreadView,
} from '../sessions/conversation'

/** What the person's message is about, beside what goes with it. */
interface MessageTags {
  /** Ids of projects. */
  projects?: string[]
  /** Ids of other computers in the team network. */
  computers?: string[]
  /** The sub-agent that the agent shall pass the message on to. */
  subagent?: { id: string; title: string }
}

export interface SessionMethods {
  'session.list': (p: { projectId: string }) => { sessions: SessionView[] }
  'session.create': (p: { projectId: string }) => { session: SessionView }
  'session.send': (p: { key: string; text: string; now?: boolean } & MessageAttachments & MessageTags) => {
    messageId: string
    /** How many files went with it. */
    files: number
  }
  'session.history': (p: { key: string; limit?: number }) => ConversationHistory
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
  'zun.history': (p: { limit?: number }) => ConversationHistory
  'zun.new': (p: object) => { ok: boolean }
  'turn.interrupt': (p: { takeBack?: boolean }) => { ok: true; taken?: string[] }
}

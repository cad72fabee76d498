import type { ConversationHistory, SessionView } from '../conversation'

export interface SessionMethods {
  'session.list': (p: { projectId: string }) => { sessions: SessionView[] }
  'session.create': (p: { projectId: string }) => { session: SessionView }
  'session.send': (p: { key: string; text: string; now?: boolean }) => { messageId: string; files: number }
  'session.history': (p: { key: string; limit?: number }) => ConversationHistory
  'session.interrupt': (p: { key: string; takeBack?: boolean }) => { ok: true; taken?: string[] }
  'session.rename': (p: { key: string; title: string }) => { session: SessionView }
  'session.archive': (p: { key: string; archived: boolean }) => { session: SessionView }
  'session.remove': (p: { key: string }) => { ok: true }
}

/** The conversation with the built-in assistant. */
export interface AssistantMethods {
  'zun.send': (p: { text: string; now?: boolean }) => { messageId: string; files: number }
  'zun.history': (p: { limit?: number }) => ConversationHistory
  'zun.new': (p: object) => { ok: boolean }
  'turn.interrupt': (p: { takeBack?: boolean }) => { ok: true; taken?: string[] }
}

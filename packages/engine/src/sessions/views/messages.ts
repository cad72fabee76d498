import type { ChatMessage } from '@pelmoria/contract'
import type { SessionState } from '../state/session-state'
import { SESSION_TEXTS } from '../texts'
import { asQueued } from '../turns/posting'

/** The kind of the conversations that hold the history from before `startOver`. */
const asideKind = ({ kind }: SessionState): string => `${kind}-old`

/** Whether history from before a `startOver` exists. */
export const hasPutAside = (session: SessionState): boolean =>
  session.deps.tables.sessions.anyOfKind(asideKind(session))

export const latestMessages = ({ key, queue, deps }: SessionState, limit: number): ChatMessage[] =>
  deps.tables.messages
    .latest(key, limit)
    .map((message) => (queue.isQueued(message.id) ? asQueued(message) : message))

/** The messages before `id`. Before the conversation's first message come those that `startOver` has archived. */
export const messagesBefore = (session: SessionState, id: string, limit: number): ChatMessage[] => {
  const { messages } = session.deps.tables
  const own = messages.before(id, session.key, limit)
  if (own.length > 0) return own
  const key = messages.lastKeyBefore(id, asideKind(session))
  if (key === undefined) return []
  const aside = messages.before(id, key, limit)
  const last = aside.at(-1)
  if (!last || messages.latest(key, 1)[0]?.id !== last.id) return aside
  return [...aside, { id: `${key}/end`, role: 'system', text: SESSION_TEXTS.putAsideEnd, ts: last.ts }]
}

/** Returns answers that contain the text, also from the history before `startOver`. */
export const answersContaining = (session: SessionState, text: string): string[] =>
  session.deps.tables.messages.answersContaining(session.key, asideKind(session), text)

/*
 * Makes, stores and shows the messages of a conversation. The steps are separate, so `send` and
 * `endTurn` can store inside a transaction with other rows and tell the pages only after it;
 * `post` runs all three at once.
 */
import { randomUUID } from 'node:crypto'
import type { ChatMessage, MessageMeta } from '@pelmoria/contract'
import type { SessionState } from '../state/session-state'
import { titleFromMessage } from './titles'

export const newMessage = (
  session: SessionState,
  role: ChatMessage['role'],
  text: string,
  meta?: MessageMeta,
): ChatMessage => ({
  id: randomUUID(),
  role,
  text,
  ts: session.deps.tables.messages.nextAt(session.key, session.deps.clock.now()),
  ...(meta && { meta }),
})

/** Stores a message. The person's first message gives a project conversation its title. */
export const storeMessage = (session: SessionState, message: ChatMessage): void => {
  const { key, kind, deps } = session
  const givesTitle = kind === 'project' && message.role === 'user'
  deps.tables.messages.add(key, message)
  // An existing title wins, so a user message can name only a project conversation without one. If
  // it yields null, the next user message gets the chance.
  session.record.setUpdatedAtAndTitle(
    message.ts,
    session.title ?? (givesTitle ? titleFromMessage(message) : null),
  )
}

/** Shows a stored message in the pages; with `queued` as still unread by the agent. */
export const showMessage = (session: SessionState, message: ChatMessage, queued = false): void => {
  const { key, kind, deps } = session
  if (queued) session.queue.markQueued(message)
  deps.emit({ type: 'message', sessionKey: key, message: queued ? asQueued(message) : message })
  if (message.role === 'user') session.refreshView()
  if (message.role === 'assistant' && kind === 'project' && !session.turn) deps.saidOutsideTurn?.(key)
}

/**
 * Returns a copy, so the `queued` mark reaches the pages without changing the message that was
 * passed in.
 */
export const asQueued = (message: ChatMessage): ChatMessage => ({
  ...message,
  meta: { ...message.meta, queued: true },
})

export const post = (
  session: SessionState,
  role: ChatMessage['role'],
  text: string,
  meta?: MessageMeta,
): ChatMessage => {
  const message = newMessage(session, role, text, meta)
  storeMessage(session, message)
  showMessage(session, message)
  return message
}

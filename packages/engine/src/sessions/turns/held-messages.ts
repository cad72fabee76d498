import { PERSON } from '../../approvals'
import { handoffStartDone } from '../handoff/owed-start'
import { HANDOFF_START } from '../handoff/seed'
import type { SessionState } from '../state/session-state'
import type { HeldMessage } from '../state/turn-record'

/**
 * Stores a message so that a restart does not lose it before the agent has read it. A message that resumes interrupted
 * work is stored as the running turn. Of the rest, only the person's own messages and those with `keepUntil` are
 * stored, since other senders repeat theirs.
 */
export const storeHeld = (
  session: SessionState,
  { msgId, text, tag, network, sticky, resume }: HeldMessage,
  keepUntil?: number | null,
): void => {
  const { key, deps, queue } = session
  const isOwn = network === PERSON && tag === null && !sticky
  if (resume) deps.tables.turns.begin(key, { id: msgId, tag, network }, deps.clock.now())
  else if (isOwn || keepUntil !== undefined) {
    deps.tables.held.add(key, {
      msgId,
      text,
      tags: queue.tagsOf(msgId),
      tag,
      network,
      keepUntil: keepUntil ?? null,
    })
  }
}

/** Shows the message as no longer waiting. With `move` it goes to the end of the transcript. */
export const unqueue = (session: SessionState, msgId: string, move = true): void => {
  const { key, deps, queue } = session
  const message = queue.unmarkQueued(msgId)
  if (!message) return
  const { messages } = deps.tables
  const ts = move ? messages.nextAt(key, deps.clock.now()) : message.ts
  if (move) messages.moveToEnd(msgId, ts)
  deps.emit({ type: 'message', sessionKey: key, message: { ...message, ts } })
}

/** Puts a message back into the queue, since the agent will not read it in the running turn. */
export const returnToQueue = (session: SessionState, sentId: string): void => {
  const { queue } = session
  const steered = queue.takeSteered(sentId)
  if (!steered) return
  session.turn?.sent.delete(sentId)
  queue.hold(steered, 'front')
  session.emitPhase()
}

/**
 * Marks messages as read, by the agent's ids for them, so that a restart does not send them again. The "steered" ones
 * were added to the running turn.
 */
export const markRead = (session: SessionState, sentIds: Iterable<string>): void => {
  const { turn, queue, deps } = session
  for (const sentId of sentIds) {
    const steered = queue.takeSteered(sentId)
    if (steered) {
      queue.takeTags(steered.msgId)
      if (turn) {
        turn.userText = [turn.userText, steered.text].filter(Boolean).join('\n\n')
        turn.typed ??= steered.typed
        turn.images = [...turn.images, ...steered.images]
      }
      deps.tables.held.remove(steered.msgId)
      unqueue(session, steered.msgId)
    } else if (turn?.sent.has(sentId)) {
      deps.tables.held.remove(turn.id)
    }
  }
}

/** Drops a waiting message. It stays in the transcript as an ordinary one. */
export const discardHeld = (session: SessionState, { msgId, resume, tag }: HeldMessage): void => {
  const { tables, clock } = session.deps
  if (tag === HANDOFF_START) handoffStartDone(session)
  if (resume) tables.turns.end(msgId, 'interrupted', clock.now())
  tables.held.remove(msgId)
  session.queue.takeTags(msgId)
  unqueue(session, msgId, false)
}

/** Removes a held message from the queue. False when it was not there. */
export const dropHeld = (session: SessionState, msgId: string): boolean => {
  const [held] = session.queue.remove((one) => one.msgId === msgId)
  if (!held) return false
  discardHeld(session, held)
  session.emitPhase()
  session.refreshView()
  return true
}

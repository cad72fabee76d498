import { handoffStartDone } from '../handoff/owed-start'
import { HANDOFF_START } from '../handoff/seed'
import type { SessionState } from '../state/session-state'
import type { HeldMessage } from '../state/turn-record'

/**
 * Keeps a message until its agent has taken it up, whatever happens to this process. What the person wrote is
 * kept as a held message, and carrying on cut work as the running turn that it is going to be. Other senders
 * see to their own messages, or give the time until which they are to be kept as well.
 */
export const keepHeld = (
  session: SessionState,
  { msgId, text, tag, network, sticky, resume }: HeldMessage,
  keepUntil?: number | null,
): void => {
  const { key, deps, queue } = session
  const isOwn = network === false && tag === null && !sticky
  if (resume) deps.tables.turns.begin(key, { id: msgId, tag, network }, deps.clock.now())
  else if (isOwn || keepUntil !== undefined) {
    deps.tables.held.keep(key, {
      msgId,
      text,
      tags: queue.tagsOf(msgId),
      tag,
      network,
      keepUntil: keepUntil ?? null,
    })
  }
}

/** The message no longer shows as waiting. With `move` it takes its place at the end of the transcript. */
export const unqueue = (session: SessionState, msgId: string, move = true): void => {
  const { key, deps, queue } = session
  const message = queue.unmarkQueued(msgId)
  if (!message) return
  const { messages } = deps.tables
  const ts = move ? messages.nextAt(key, deps.clock.now()) : message.ts
  if (move) messages.moveToEnd(msgId, ts)
  deps.emit({ type: 'message', sessionKey: key, message: { ...message, ts } })
}

/** The agent will not read this message for the running turn any more, so it waits like others. */
export const holdAgain = (session: SessionState, sentId: string): void => {
  const { queue } = session
  const steered = queue.takeSteered(sentId)
  if (!steered) return
  session.turn?.sent.delete(sentId)
  queue.hold(steered, 'front')
  session.emitPhase()
}

/** The agent has read the messages with these ids of its own, so a restart need not send them again. */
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

/** Gives up a waiting message, which stays in the transcript as a plain one. */
export const forgetHeld = (session: SessionState, { msgId, resume, tag }: HeldMessage): void => {
  const { tables, clock } = session.deps
  if (tag === HANDOFF_START) handoffStartDone(session)
  if (resume) tables.turns.end(msgId, 'interrupted', clock.now())
  tables.held.remove(msgId)
  session.queue.takeTags(msgId)
  unqueue(session, msgId, false)
}

/** Withdraws a held message. */
export const dropHeld = (session: SessionState, msgId: string): boolean => {
  const [held] = session.queue.remove((one) => one.msgId === msgId)
  if (!held) return false
  forgetHeld(session, held)
  session.emitPhase()
  session.refreshView()
  return true
}

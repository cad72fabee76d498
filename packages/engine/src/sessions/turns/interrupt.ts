import { PERSON } from '../../approvals'
import { answerInTime } from '../answer-in-time'
import { guarded } from '../guarded'
import { handoffStartDone } from '../handoff/owed-start'
import { HANDOFF_START } from '../handoff/seed'
import { endLimitWait } from '../limits/limit-wait'
import { endJudging } from '../modes/first-message-judge'
import type { SessionState } from '../state/session-state'
import type { TurnEnd, TurnRecord } from '../state/turn-record'
import { RESUME_PROMPT } from '../texts'
import { discardHeld, returnToQueue } from './held-messages'
import { stopChild } from './stop-child'
import { finish } from './turns'

/**
 * The stop button. Stops the running turn; if there is none, the agent's own work; if there is none either, drops the
 * held messages. With `takeBack`, messages that the agent has not worked on yet are deleted, and their texts are
 * returned. `removing`: the conversation is about to be removed, so nothing may start afterwards.
 */
export const interrupt = async (
  session: SessionState,
  takeBack: boolean,
  removing: boolean,
): Promise<string[]> => {
  if (takeBack) await withdrawUnread(session)
  if (session.closed) return []
  // Read first, since removing the last held message resets it.
  const { waitingSlot } = session.queue
  // Every step that writes is guarded: the stop must reach the child even if the database fails.
  const taken: string[] = []
  if (takeBack) guarded(session, 'take-back', () => takeBackUntouched(session, taken))
  const { turn, check, deps } = session
  // The deleted messages are stored nowhere else, so their texts are returned even if the agent does not respond in
  // time or the stop fails.
  const stop = () => (taken.length > 0 ? answerInTime(deps.clock, stopChild(session)) : stopChild(session))
  if (turn) {
    turn.interrupted = true
    guarded(session, 'interrupt', () => storeStop(session, turn))
    session.log('turn.interrupt', {})
    guarded(session, 'interrupt', () => check.closeApprovals())
    if ((session.limitWait || session.judging) && !removing) {
      endLimitWait(session)
      endJudging(session)
      finish(session, 'interrupted')
      if (!session.child) deps.onIdle()
    } else await stop()
  } else if (!removing && session.child && (session.phase !== 'idle' || session.childState.run.cliRunning)) {
    session.log('turn.interrupt', { own: true })
    guarded(session, 'interrupt', () => check.closeApprovals())
    await stop()
  } else if (session.held > 0 || waitingSlot || session.queue.pendingNote) dropWaiting(session)
  return taken
}

/** Stores the stop at once, so that the turn is not resumed if the application ends before the agent has stopped. */
const storeStop = (session: SessionState, { id, tag }: TurnRecord): void => {
  const { tables, clock } = session.deps
  tables.atomically(() => {
    tables.held.remove(id)
    tables.turns.end(id, 'interrupted', clock.now())
    if (tag === HANDOFF_START) handoffStartDone(session)
  })
}

/** Takes back from the agent the messages of the running turn that it has not read yet. */
const withdrawUnread = async (session: SessionState): Promise<void> => {
  const { child, queue, deps } = session
  // Latest first, since each is put at the front of the queue.
  const latestFirst = [...queue.steeredMsgs].reverse()
  await Promise.all(
    latestFirst.map(async ([id, message]) => {
      if (!(await answerInTime(deps.clock, child?.withdraw?.(id)))) return
      returnToQueue(session, id)
      // If the turn ended meanwhile, the message had already begun the next turn. The withdrawal has ended that turn,
      // so hold the message again.
      const known = session.isHeld(message.msgId) || session.turn?.id === message.msgId
      if (!known) session.queue.hold(message, 'front')
    }),
  )
}

/** Drops every held message except the sticky ones, whose senders rely on their delivery. */
const dropWaiting = (session: SessionState): void => {
  const dropped = session.queue.remove(({ sticky }) => !sticky)
  for (const held of dropped) discardHeld(session, held)
  session.queue.setNote(null)
  session.log('turn.interrupt', { held: true })
  session.emitPhase()
  session.refreshView()
  // Tells the senders of tagged work that it will not run.
  for (const { tag, msgId, network } of dropped) {
    if (tag === null) continue
    const end: TurnEnd = { tag, status: 'interrupted', answer: null, turnId: msgId, network }
    guarded(session, 'turn-end', () => session.deps.turnEnded?.(session.conversation, end))
  }
}

/** Takes back the person's messages on which the agent has shown no work yet. Adds their texts to `taken`. */
const takeBackUntouched = (session: SessionState, taken: string[]): void => {
  const takeBack = (msgId: string): boolean => {
    const text = takeBackMsg(session, msgId)
    if (text !== null) taken.push(text)
    return text !== null
  }
  const { turn } = session
  if (turn && !turn.interrupted && isUntouched(session, turn)) turn.takenBack = takeBack(turn.id)
  session.queue.remove(({ msgId, network, tag }) => network === PERSON && tag === null && takeBack(msgId))
  if (taken.length > 0) {
    session.log('turn.take-back', { count: taken.length })
    session.emitPhase()
  }
}

/** Whether this is a turn of the person in which the agent has shown nothing yet. */
const isUntouched = (session: SessionState, turn: TurnRecord): boolean =>
  turn.answer === null &&
  turn.posted === null &&
  turn.steps.length === 0 &&
  !turn.steered &&
  turn.ladder === 0 &&
  !session.childState.switching &&
  !session.limitWait &&
  turn.network === PERSON &&
  turn.tag === null &&
  session.tool === null

/** Deletes a plain message of the person and returns its text; null if the message has to stay. */
const takeBackMsg = (session: SessionState, msgId: string): string | null => {
  const { key, kind, deps, queue } = session
  const { messages } = deps.tables
  const message = messages.get(key, msgId)
  if (message?.role !== 'user' || message.meta || message.text === RESUME_PROMPT) return null
  messages.remove(msgId)
  queue.unmarkQueued(msgId)
  session.historyState.messageRemoved()
  deps.emit({ type: 'message.removed', sessionKey: key, id: msgId })
  if (kind === 'project' && session.title !== null && !messages.anyFromUser(key)) {
    session.record.setTitle(null)
    session.refreshView()
  }
  return message.text
}

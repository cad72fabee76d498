import { answerOf } from '../answer-of'
import { guarded } from '../guarded'
import { handoffStartDone } from '../handoff/owed-start'
import { HANDOFF_START } from '../handoff/seed'
import { endLimitWait } from '../limits/limit-wait'
import { endJudging } from '../modes/first-message-judge'
import type { SessionState } from '../state/session-state'
import type { TurnEnd, TurnRecord } from '../state/turn-record'
import { RESUME_PROMPT } from '../texts'
import { forgetHeld, holdAgain } from './held-messages'
import { stopChild } from './stop-child'
import { finish } from './turns'

/**
 * The stop button. It stops the running turn; without one the agent's own work; without that it gives up the
 * held messages. With `takeBack` the texts that the agent has not worked on yet leave the conversation and are
 * the answer.
 */
export const interrupt = async (
  session: SessionState,
  takeBack: boolean,
  removing: boolean,
): Promise<string[]> => {
  if (takeBack) await withdrawUnread(session)
  if (session.closed) return []
  // Read first: taking back the last held message ends the wait.
  const { waitingSlot } = session
  // Every step that writes is guarded, since the stop has to reach the child whatever the database does.
  const taken: string[] = []
  if (takeBack) guarded(session, 'take-back', () => takeBackUntouched(session, taken))
  const { turn, check, deps } = session
  // Words that were taken back are stored nowhere, so the person gets them also when the agent does not answer.
  const stop = () => (taken.length > 0 ? answerOf(deps.clock, stopChild(session)) : stopChild(session))
  if (turn) {
    turn.interrupted = true
    guarded(session, 'interrupt', () => noteStopped(session, turn))
    session.log('turn.interrupt', {})
    guarded(session, 'interrupt', () => check.closeApprovals())
    if ((session.limitWait || session.judging) && !removing) {
      endLimitWait(session)
      endJudging(session)
      finish(session, 'interrupted')
      if (!session.child) deps.onIdle()
    } else await stop()
  } else if (!removing && session.child && (session.phase !== 'idle' || session.childState.cliRunning)) {
    session.log('turn.interrupt', { own: true })
    guarded(session, 'interrupt', () => check.closeApprovals())
    await stop()
  } else if (session.held > 0 || waitingSlot || session.queue.pendingNote) dropWaiting(session)
  return taken
}

/** What the person has stopped is not taken up again, even if the application ends before the agent has. */
const noteStopped = (session: SessionState, { id, tag }: TurnRecord): void => {
  const { tables, clock } = session.deps
  tables.atomically(() => {
    tables.held.remove(id)
    tables.turns.end(id, 'interrupted', clock.now())
    if (tag === HANDOFF_START) handoffStartDone(session)
  })
}

/** Gets back from the agent what it has not read yet of the messages for the running turn. */
const withdrawUnread = async (session: SessionState): Promise<void> => {
  const { child, queue, deps } = session
  // The latest first, since each goes to the front of the line.
  const latestFirst = [...queue.steeredMsgs].reverse()
  await Promise.all(
    latestFirst.map(async ([id, message]) => {
      if (!(await answerOf(deps.clock, child?.withdraw?.(id)))) return
      holdAgain(session, id)
      // The turn may have ended meanwhile; then the message has begun one of its own, and lost it just now.
      const known = session.isHeld(message.msgId) || session.turn?.id === message.msgId
      if (!known) session.queue.hold(message, 'front')
    }),
  )
}

/** Gives up every held message but the sticky ones, which belong to senders that count on them. */
const dropWaiting = (session: SessionState): void => {
  const dropped = session.queue.remove(({ sticky }) => !sticky)
  for (const held of dropped) forgetHeld(session, held)
  session.queue.setNote(null)
  session.log('turn.interrupt', { held: true })
  session.emitPhase()
  session.refreshView()
  // Whoever gave tagged work learns that it will not run.
  for (const { tag, msgId, network } of dropped) {
    if (tag === null) continue
    const end: TurnEnd = { tag, status: 'interrupted', answer: null, turnId: msgId, network }
    guarded(session, 'turn-end', () => session.deps.turnEnded?.(session.conversation, end))
  }
}

const takeBackUntouched = (session: SessionState, taken: string[]): void => {
  const takeBack = (msgId: string): boolean => {
    const text = takeBackMsg(session, msgId)
    if (text !== null) taken.push(text)
    return text !== null
  }
  const { turn } = session
  if (turn && !turn.interrupted && isUntouched(session, turn)) turn.takenBack = takeBack(turn.id)
  session.queue.remove(({ msgId, network, tag }) => network === false && tag === null && takeBack(msgId))
  if (taken.length > 0) {
    session.log('turn.take-back', { count: taken.length })
    session.emitPhase()
  }
}

/** The agent has shown nothing yet, and the turn is the person's own. */
const isUntouched = (session: SessionState, turn: TurnRecord): boolean =>
  turn.answer === null &&
  turn.posted === null &&
  turn.steps.length === 0 &&
  !turn.steered &&
  turn.ladder === 0 &&
  !session.switching &&
  !session.limitWait &&
  turn.network === false &&
  turn.tag === null &&
  session.tool === null

/** Deletes a plain message of the person and gives its text; null when it has to stay. */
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

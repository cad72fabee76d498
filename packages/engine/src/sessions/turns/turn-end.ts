import type { ChatMessage, EndedTurnStatus, MessageMeta } from '@pelmoria/contract'
import { PERSON } from '../../approvals'
import { guarded } from '../guarded'
import { noteDelivered } from '../handoff/seed'
import { readCodeMode } from '../modes/code-mode'
import type { SessionState } from '../state/session-state'
import type { TurnEnd, TurnRecord } from '../state/turn-record'
import { SESSION_TEXTS } from '../texts'
import { addNamedFiles } from './created-files'
import { unqueue } from './held-messages'
import { openTurn } from './open-turn'
import { newMessage, post, showMessage, storeMessage } from './posting'
import { armQuiet, clearQuiet } from './quiet-note'

/** Ends the running turn and posts its answer. The phase stays, since the agent may still be working. */
export const endTurn = (session: SessionState, status: EndedTurnStatus): void => {
  const { turn, key, deps } = session
  if (!turn) return
  const { turns, held, atomically } = deps.tables
  if (!session.child) session.queue.holdSteered()
  const answer = turn.takenBack ? null : (turn.answer ?? turn.posted)
  const last = lastMessage(session, turn, status)
  atomically(() => {
    if (last) storeMessage(session, last)
    held.remove(turn.id)
    turns.end(turn.id, status, deps.clock.now())
    noteDelivered(session)
  })
  if (last) showMessage(session, last)
  addNamedFiles(session, turn)
  session.check.writeEnded()

  storeMissed(session, turn, status, answer)
  session.turn = null
  session.tool = null
  session.historyState.setLastTurnFailed(status === 'failed')
  clearQuiet(session)
  if (status === 'failed') session.refreshView()
  session.log('turn.end', { turnId: turn.id, status })
  void readCodeMode(session)
  deps.emit({ type: 'turn.ended', sessionKey: key, status })
  const lastMessageShown =
    status === 'failed' && answer === null ? deps.tables.messages.latest(key, 1)[0] : undefined
  notifyTurnEnd(session, {
    tag: turn.tag,
    status,
    answer,
    ...(lastMessageShown?.role === 'system' && { failure: lastMessageShown.text }),
    turnId: turn.id,
    network: turn.network,
  })
  openTurnForLateMessages(session, status)
}

/**
 * After a failed or stopped turn, stores what the agent does not know of it. The person sees it in the transcript and
 * expects the agent to know it.
 */
const storeMissed = (
  { providerId, queue }: SessionState,
  turn: TurnRecord,
  status: EndedTurnStatus,
  answer: string | null,
): void => {
  const { startedBy, takenBack, network, tag, userText, images, refused } = turn
  if (takenBack || network !== PERSON || tag !== null) return // The messages that the agent missed earlier stay stored.
  const hasRead = !refused && (startedBy !== null || answer !== null)
  // Gemini drops a message from its record unless it has answered it completely.
  const isKnown = status === 'done' || (hasRead && providerId !== 'gemini')
  const words = queue.dropMissedNote(userText)
  if (!isKnown) queue.missed = { text: answer ? `${words}\nAI: ${answer}` : words, images }
}

const lastMessage = (
  session: SessionState,
  turn: TurnRecord,
  status: EndedTurnStatus,
): ChatMessage | null => {
  if (turn.takenBack) return null
  if (turn.answer !== null)
    return newMessage(session, 'assistant', turn.answer, withOutcome(takeSteps(turn), status))
  if (status === 'done' && turn.posted === null) {
    return newMessage(session, 'system', SESSION_TEXTS.noAnswer, takeSteps(turn))
  }
  return null
}

const withOutcome = (meta: MessageMeta | undefined, status: EndedTurnStatus): MessageMeta | undefined =>
  status === 'failed' ? { ...meta, failed: true } : meta

/** Removes and returns the activity so far, which is shown with the message that is posted next. */
export const takeSteps = (turn: TurnRecord): { steps: string[] } | undefined => {
  const steps = turn.steps.splice(0)
  return steps.length > 0 ? { steps } : undefined
}

/** Posts the answer so far; the turn continues. */
export const postPartialAnswer = (session: SessionState, turn: TurnRecord): void => {
  if (turn.answer !== null) post(session, 'assistant', turn.answer, takeSteps(turn))
  turn.posted = turn.answer ?? ''
  turn.answer = null
}

/** Posts a system message about the turn, after the agent's text so far. */
export const postOnTurn = (
  session: SessionState,
  turn: TurnRecord,
  note: string,
  meta?: MessageMeta,
): void => {
  if (turn.answer !== null) postPartialAnswer(session, turn)
  post(session, 'system', note, meta)
}

export const endWithNote = (
  session: SessionState,
  turn: TurnRecord,
  status: EndedTurnStatus,
  note: string,
  meta?: MessageMeta,
): void => {
  postOnTurn(session, turn, note, withOutcome(meta, status))
  endTurn(session, status)
}

/** Guards each listener, so that one that throws does not stop the others. */
const notifyTurnEnd = (session: SessionState, end: TurnEnd): void => {
  for (const listener of [...session.turnEndListeners]) guarded(session, 'turn-end', () => listener(end))
  guarded(session, 'turn-end', () => session.handoffTurnEnded(end))
  guarded(session, 'turn-end', () => session.deps.turnEnded?.(session.conversation, end))
}

/** Opens a turn for messages that were added too late to the one that has ended. The agent already has their text. */
const openTurnForLateMessages = (session: SessionState, status: EndedTurnStatus): void => {
  const { queue } = session
  const [next] = queue.steeredMsgs
  if (!next || session.turn) return
  const [sentId, message] = next
  unqueue(session, message.msgId)
  const turn = openTurn(session, message)
  turn.leftOverFrom = status
  for (const id of queue.steeredMsgs.keys()) turn.sent.add(id)
  queue.takeSteered(sentId)
  turn.steered = queue.steeredMsgs.size > 0
  armQuiet(session)
}

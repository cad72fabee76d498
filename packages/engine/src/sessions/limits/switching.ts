import { spawn } from '../child/agent-child'
import { loginLabel } from '../child/login-label'
import { setProviderSession } from '../child/provider-session'
import { setAccount } from '../child/start-login'
import { setModel } from '../modes/provider-choice'
import type { SessionState } from '../state/session-state'
import type { Ladder, TurnRecord } from '../state/turn-record'
import { RESUME_PROMPT, summaryFor } from '../texts'
import { latestQuestion, questionBefore } from '../turns/attached'
import { post } from '../turns/posting'
import { sendAgain } from '../turns/to-child'
import { endWithNote } from '../turns/turn-end'
import { finish, replaceChild } from '../turns/turns'
import { LIMIT_TEXTS, switchedText, switchNote } from './limit-texts'

/** Whether the turn has its final answer, so that another agent would have nothing left to do. */
export const isAnswered = (
  { tool, queue }: SessionState,
  { answer, userText, images }: TurnRecord,
): boolean => {
  const hasQuestion = userText !== '' || images.length > 0
  return queue.steeredMsgs.size === 0 && (!hasQuestion || (answer !== null && tool === null))
}

/** Continues the turn with another login. */
export const switchTo = (session: SessionState, turn: TurnRecord, to: string): void => {
  void replaceChild(session, turn, () => {
    const from = session.accountId
    turn.switchedFrom = from
    turn.switchCount++
    session.deps.tables.turns.setSwitchCount(turn.id, turn.switchCount)
    setAccount(session, to)
    spawn(session)
    announce(session, turn, 1)
    if (isAnswered(session, turn)) finish(session, 'done')
    else {
      const note = switchNote(loginLabel(session, from), loginLabel(session, to))
      sendAgain(session, note + turn.userText, turn.images)
    }
  })
}

/**
 * Takes the next step of `turn.ladder`: retries the turn in a copy of the agent session, then in a new session that
 * gets the last question and answer. After that the turn fails.
 */
export const nextLadder = (session: SessionState, turn: TurnRecord): void => {
  if (turn.ladder === 3) {
    endWithNote(session, turn, 'failed', LIMIT_TEXTS.ladderFailed)
    return
  }
  void replaceChild(session, turn, () => {
    if (turn.ladder === 1) {
      spawn(session, { fork: true })
      announce(session, turn, 2)
      sendAgain(session, turn.userText, turn.images)
    } else {
      const seed = seedOf(session, turn)
      setProviderSession(session, null)
      spawn(session)
      announce(session, turn, 3)
      sendAgain(session, seed.text, seed.images)
    }
  })
}

/** Starts a new agent session, since the agent program has lost the record of the old one. */
export const recoverFresh = (session: SessionState, turn: TurnRecord): void => {
  const { key, providerSessionId, deps } = session
  turn.recovered = true
  session.log('session.transcript-gone', { providerSessionId })
  // Gemini stores no record before its first answer, so before that there is none to lose.
  const hadRecord = deps.tables.turns.hasDoneTurn(key)
  void replaceChild(session, turn, () => {
    const isWholeRequest = !hadRecord && !turn.userText.endsWith(RESUME_PROMPT)
    const seed = isWholeRequest ? { text: turn.userText, images: turn.images } : seedOf(session, turn)
    setProviderSession(session, null)
    const startedInAntigravity = providerSessionId?.startsWith('agy:')
    if (startedInAntigravity) setModel(session, null)
    spawn(session)
    if (startedInAntigravity) post(session, 'system', LIMIT_TEXTS.fromAgy)
    else if (hadRecord) post(session, 'system', LIMIT_TEXTS.transcriptGone)
    sendAgain(session, seed.text, seed.images)
  })
}

/** Tells the person that the login was switched, and how the turn goes on (`ladder`). */
const announce = (session: SessionState, turn: TurnRecord, ladder: Exclude<Ladder, 0>): void => {
  const { key, accountId, deps } = session
  const { switchedFrom } = turn
  turn.ladder = ladder
  const text = switchedText(loginLabel(session, switchedFrom), loginLabel(session, accountId), ladder)
  post(session, 'system', text, { kind: 'switch', ladder })
  deps.emit({
    type: 'account.switched',
    sessionKey: key,
    from: switchedFrom ?? '',
    to: accountId ?? '',
    ladder,
  })
  session.log('account.switched', { from: switchedFrom, to: accountId, ladder })
}

/** What a new agent session is told about the conversation. */
const seedOf = (session: SessionState, { id, userText, images, answer }: TurnRecord) => {
  // If the message only asked to carry on, use the question before it.
  const earlier = userText.endsWith(RESUME_PROMPT) ? latestQuestion(session) : null
  const question = earlier ?? { text: userText, images }
  const latest = answer ?? session.deps.tables.messages.latestAnswer(session.key) ?? ''
  if (!earlier && answer === null && latest) {
    // `latest` answers an earlier question. The current one is still unanswered.
    return { text: summaryFor(questionBefore(session, id), latest) + userText, images }
  }
  return { text: `${summaryFor(question.text, latest)}${RESUME_PROMPT}.`, images: question.images }
}

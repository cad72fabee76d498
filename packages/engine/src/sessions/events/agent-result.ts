import type { ChatMessage } from '@pelmoria/contract'
import type { AgentResult } from '../../agents'
import { loginLabel } from '../child/login-label'
import { setProviderSession } from '../child/provider-session'
import { retire } from '../child/retire'
import { onBackgroundLimit } from '../limits/background-limit'
import { needsCheckText } from '../limits/limit-texts'
import { onAuthFailure, onLimit } from '../limits/limits'
import { nextLadder, recoverFresh } from '../limits/switching'
import type { SessionState } from '../state/session-state'
import type { TurnRecord } from '../state/turn-record'
import { SESSION_TEXTS } from '../texts'
import { markRead } from '../turns/held-messages'
import { ownWorkTag, reportToSender } from '../turns/own-work'
import { post } from '../turns/posting'
import { endTurn, endWithNote, postPartialAnswer, takeSteps } from '../turns/turn-end'
import { drain } from '../turns/turns'

const REFUSED_SHOWN = 2000

/** Handles a result of the agent: of the running turn, or of work that it began by itself. */
export const onResult = (session: SessionState, result: AgentResult): void => {
  const { turn } = session
  markRead(session, result.answers)
  if (result.answers.length > 0) session.childState.markEchoesSends()
  if (turn && belongsTo(turn, result, session.childState.run.echoesSends)) applyResult(session, turn, result)
  else postOutsideTurn(session, result)
  session.childState.setWokenFor(null)
  drain(session)
}

/**
 * A result without message ids belongs to the running turn, unless the agent normally gives ids or began this work by
 * itself.
 */
const belongsTo = (turn: TurnRecord, { answers, ownTurn }: AgentResult, echoesSends: boolean): boolean =>
  answers.length > 0 ? answers.some((id) => turn.sent.has(id)) : !ownTurn && !echoesSends

/** Handles a result that does not belong to the running turn, such as that of background work. */
const postOutsideTurn = (session: SessionState, result: AgentResult): void => {
  const { turn, deps } = session
  const { ok, text, answers } = result
  const hasAnswer = ok && text !== ''
  const tag = ownWorkTag(session)
  if (turn) session.log('result.not-ours', { turnId: turn.id, answers })
  if (hasAnswer) {
    if (result.planned) post(session, 'system', SESSION_TEXTS.planned)
    const message = post(session, 'assistant', text, turn ? takeSteps(turn) : undefined)
    reportToSender(session, tag, 'done', message)
  }
  if (turn) {
    // The agent did other work first, so its "running" event did not mean that it had begun this turn.
    turn.presumedBy = null
    turn.answer = null
    if (hasAnswer) turn.posted = text
  } else if (loginError(session, result) === 'rate_limit') void onBackgroundLimit(session, result)
  else {
    session.ownTurnEndedAt = deps.clock.now()
    // Post a failure too, since whoever asked for the work still waits for its result. Stopped work has no text and
    // needs no report.
    if (!ok && text !== '' && answers.length === 0)
      reportToSender(session, tag, 'failed', postFailure(session, result))
  }
}

const postFailure = (session: SessionState, result: AgentResult): ChatMessage => {
  const error = loginError(session, result)
  const isLoginProblem = error !== null && error !== 'other'
  if (!isLoginProblem) return post(session, 'assistant', result.text, { failed: true })
  const text = needsCheckText(loginLabel(session, session.accountId))
  return post(session, 'system', text, { kind: 'needs-check', failed: true })
}

/** The result's error as far as it concerns the login; only Claude conversations can change their login. */
const loginError = (session: SessionState, { error }: AgentResult): AgentResult['error'] =>
  session.lacks('accountSwitch') ? null : error

const applyResult = (session: SessionState, turn: TurnRecord, result: AgentResult): void => {
  if (turn.interrupted) {
    endTurn(session, 'interrupted')
  } else if (!result.ok) {
    handleFailure(session, turn, result)
  } else {
    if (turn.ladder > 0) session.log('ladder.ok', { ladder: turn.ladder }) // the change of login has worked
    turn.answer = result.text || turn.answer
    if (result.command && turn.answer === null) {
      post(session, 'system', SESSION_TEXTS.commandDone(result.command))
      turn.posted ??= '' // otherwise the end of the turn would report that there is no answer
    }
    // Work for another sender, to which the person has added messages: while these are unread, the answer is still the
    // sender's, so the turn ends with it.
    const isForSender = turn.tag !== null && session.queue.steeredMsgs.size > 0
    if (turn.steered && !isForSender) {
      // The turn goes on, since the message that was added to it may still get its own answer.
      postPartialAnswer(session, turn)
      session.queue.dropMissedNote(turn.userText)
      turn.startedBy = session.gen
      turn.ladder = 0
      turn.userText = ''
      turn.typed = null
      turn.images = []
    } else endTurn(session, 'done')
  }
}

/** Retries with another login or a new agent session where that can help; otherwise tells the person what failed. */
const handleFailure = (session: SessionState, turn: TurnRecord, result: AgentResult): void => {
  if (session.deps.ending?.()) {
    // The next start of the application resumes the turn. Until then, a further event of the child would end it.
    void retire(session)
    return
  }
  const error = loginError(session, result)
  if (result.refused) {
    turn.refused = true
    // This text is sent again with the next message. To keep that one from being refused too, quote and shorten the
    // text, and leave out the pictures.
    turn.images = []
    turn.userText = session.queue.dropMissedNote(turn.userText).slice(0, REFUSED_SHOWN).replace(/^/gm, '> ')
    session.deps.tables.turns.setRefused(turn.id)
  }
  if (result.transcriptGone && !turn.recovered && session.providerSessionId !== null) {
    recoverFresh(session, turn)
  } else if (error === 'rate_limit') onLimit(session, turn, result)
  else if (error !== null && error !== 'other') onAuthFailure(session, turn)
  else if (turn.ladder > 0)
    nextLadder(session, turn) // the agent session fails under its new login
  else {
    // Without this id, the next message starts a new agent session.
    if (result.transcriptGone) setProviderSession(session, null)
    if (turn.answer !== null && result.text !== '' && result.text !== turn.answer) {
      // The agent's last text is no explanation of the failure, so the error is posted after it.
      endWithNote(session, turn, 'failed', result.text)
      return
    }
    turn.answer ??= result.text || null
    if (turn.answer === null && !turn.posted)
      post(session, 'system', SESSION_TEXTS.stoppedMidway, { failed: true })
    endTurn(session, 'failed')
  }
}

import type { AgentResult } from '../agents'
import { takenUp } from './held-messages'
import { post } from './posting'
import { setProviderSession } from './provider-session'
import type { Session } from './session'
import { SESSION_TEXTS } from './texts'
import type { TurnRecord } from './turn-record'
import { endTurn, takeSteps } from './turns'

/** The agent has finished something: the running turn, or work that it began by itself. */
export const onResult = (session: Session, result: AgentResult): void => {
  const { turn } = session
  takenUp(session, result.answers)
  if (result.answers.length > 0) session.echoesSends = true
  if (turn && belongsTo(turn, result, session.echoesSends)) endWith(session, turn, result)
  else sayOutside(session, result)
}

const belongsTo = (turn: TurnRecord, { answers }: AgentResult, echoesSends: boolean): boolean =>
  answers.length > 0 ? answers.some((id) => turn.sent.has(id)) : !echoesSends

const sayOutside = (session: Session, { ok, text, error, answers }: AgentResult): void => {
  const { turn } = session
  if (turn) session.log('result.not-ours', { turnId: turn.id, answers })
  // A limit is worth telling too: the work that hit it does not go on.
  const said = text !== '' && (ok || error === 'rate_limit')
  if (said) post(session, 'assistant', text, turn ? takeSteps(turn) : undefined)
  if (!turn) return
  turn.answer = null
  if (said) turn.posted = text
}

const endWith = (session: Session, turn: TurnRecord, result: AgentResult): void => {
  if (turn.interrupted) {
    endTurn(session, 'interrupted')
  } else if (!result.ok) {
    fail(session, turn, result)
  } else {
    turn.answer = result.text || turn.answer
    // The message that was put into the turn may still be waiting for its own answer.
    if (turn.steered) sayNow(session, turn)
    else endTurn(session, 'done')
  }
}

/** The person must see what stopped the agent, or at least that something did. */
const fail = (session: Session, turn: TurnRecord, { text, error, transcriptGone }: AgentResult): void => {
  // The next message begins a new agent session.
  if (transcriptGone) setProviderSession(session, null)
  const accountFailed = error !== null && error !== 'other'
  if (accountFailed && text !== '') sayNow(session, turn)
  turn.answer ??= text || null
  if (turn.answer === null && !turn.posted) post(session, 'system', SESSION_TEXTS.stoppedMidway)
  endTurn(session, 'failed')
}

/** Posts the answer so far while the turn goes on. */
const sayNow = (session: Session, turn: TurnRecord): void => {
  if (turn.answer !== null) post(session, 'assistant', turn.answer, takeSteps(turn))
  turn.posted = turn.answer ?? ''
  turn.answer = null
}

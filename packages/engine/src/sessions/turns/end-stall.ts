import type { SessionState } from '../state/session-state'
import { SESSION_TEXTS } from '../texts'
import { interrupt } from './interrupt'
import { armQuiet } from './quiet-note'
import { postOnTurn } from './turn-end'

/**
 * Called when other work waits for this conversation's turn or agent. An agent that waits for the person's answer
 * continues without it; one that hangs while nobody watches is stopped.
 */
export const endStall = (session: SessionState): void => {
  if (!session.isStalled) return
  const waitedForAnswer = session.check.continueWithoutAnswers()
  session.log('turn.end-stall', { asked: waitedForAnswer })
  const { turn } = session
  if (waitedForAnswer) armQuiet(session) // The agent gets another half an hour to end its turn.
  if (waitedForAnswer || !turn) return
  postOnTurn(session, turn, SESSION_TEXTS.hung, { failed: true })
  interrupt(session, false, false).catch(() => {}) // `stopChild` has logged it
}

import type { SessionState } from '../state/session-state'
import { SESSION_TEXTS } from '../texts'
import { interrupt } from './interrupt'
import { armQuiet } from './quiet-note'
import { noteOnTurn } from './turn-end'

/**
 * Other work waits for this conversation's turn or agent. One that only waits for the person goes on without the answer;
 * one that hangs while nobody watches is stopped.
 */
export const makeWay = (session: SessionState): void => {
  if (!session.standsStill) return
  const asked = session.check.makeWay()
  session.log('turn.make-way', { asked })
  const { turn } = session
  if (asked) armQuiet(session) // It has as long again to end its turn.
  if (asked || !turn) return
  noteOnTurn(session, turn, SESSION_TEXTS.hung, { failed: true })
  interrupt(session, false, false).catch(() => {}) // logged there
}

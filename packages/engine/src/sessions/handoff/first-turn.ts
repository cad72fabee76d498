import type { HandoffLink } from '@pelmoria/contract'
import { stricter } from '../../approvals'
import type { SessionState } from '../state/session-state'
import { SESSION_TEXTS } from '../texts'
import { send } from '../turns/send'
import { handoffStartDone } from './owed-start'
import { HANDOFF_START } from './seed'
import { HANDOFF_START_PROMPT } from './texts'

/**
 * Starts the new conversation's first turn with the handoff note, without waiting for the person. Returns false when
 * that is not due, or the person has switched handoffs off.
 */
export const startHandoffTurn = (session: SessionState): boolean => {
  if (!session.handoffStartOwed || session.handoffSeed === null) return false
  if (!session.deps.handoff?.auto()) {
    handoffStartDone(session)
    return false
  }
  const handoff = handoffFrom(session)
  const noteOrigin = handoff ? session.deps.tables.turns.noteOrigin(handoff.key) : false
  session.log('handoff.start-turn', { from: handoff?.key ?? null })
  send(session, HANDOFF_START_PROMPT, {
    meta: { kind: 'handoff', ...(handoff && { handoff }) },
    tag: HANDOFF_START,
    network: stricter('unattended', noteOrigin),
  })
  return true
}

/** Starts the first turn again if the application ended before the agent had the note. */
export const startHandoffAfterRestart = (session: SessionState): boolean => {
  session.log('handoff.start-after-restart', {})
  session.deps.tables.messages.removeUserMessages(session.key, HANDOFF_START_PROMPT)
  return startHandoffTurn(session)
}

/** The conversation that this one continues. */
const handoffFrom = ({ key, deps }: SessionState): HandoffLink | null => {
  const { handoffs, sessions } = deps.tables
  const from = handoffs.source(key)
  return from === null ? null : { key: from, title: sessions.get(from)?.title ?? SESSION_TEXTS.untitled }
}

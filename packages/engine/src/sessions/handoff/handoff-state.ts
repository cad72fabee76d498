/*
 * Records how a handoff stands in the table and on the session together, and derives from it what
 * the person sees. A running wait goes before a stored status, and the link appears only while the
 * new conversation still exists.
 */
import type { HandoffView } from '@pelmoria/contract'
import type { SessionState } from '../state/session-state'
import type { Handoff } from '../tables'
import { SESSION_TEXTS } from '../texts'

export const setHandoff = (session: SessionState, handoff: Handoff): void => {
  const { clock, tables } = session.deps
  tables.handoffs.set(session.key, handoff, clock.now())
  session.handoff = handoff
}

export const handoffView = ({ handoff, handoffDue, deps }: SessionState): HandoffView | null => {
  if (handoffDue) return { state: 'due', dueAt: handoffDue.at }
  if (!handoff) return null
  const { status: state, toKey } = handoff
  if (state !== 'done') return { state }
  const next = toKey === null ? null : deps.tables.sessions.get(toKey)
  return toKey === null || !next
    ? { state }
    : { state, to: toKey, toTitle: next.title ?? SESSION_TEXTS.untitled }
}

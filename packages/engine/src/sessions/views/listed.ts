/*
 * Derives a list entry from the live session instead of the stored record alone, so phase,
 * approvals and background work are current. `handoff` and `threadOf` are left out when there is
 * nothing to tell.
 */
import type { ListedSession } from '@pelmoria/contract'
import { handoffView } from '../handoff/handoff-state'
import type { SessionState } from '../state/session-state'
import { threadFields } from './threads'

/** The fields that decide the place of a loaded conversation in its project's list. */
export const listedSession = (session: SessionState): ListedSession => {
  const handoff = handoffView(session)
  const { threadOf } = threadFields(session)
  return {
    key: session.key,
    phase: session.phase,
    updatedAt: session.updatedAt,
    asking: session.deps.approvals.pending(session.key).length,
    background: session.backgroundTasks,
    archivedAt: session.record.archivedAt,
    lastTurnFailed: session.lastTurnFailed(),
    ...(handoff && { handoff }),
    ...(threadOf && { threadOf }),
  }
}

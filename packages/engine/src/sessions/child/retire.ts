import type { AgentHandle } from '../../agents'
import type { SessionState } from '../state/session-state'
import { settleBackground } from './background-work'

/** Detaches the child without ending it: its later events are ignored, and its background work is forgotten. */
export const detachChild = (session: SessionState): AgentHandle | null => {
  const { child, key, providerId, deps } = session
  const worked = session.backgroundTasks > 0
  session.childState.detach(deps.clock)
  if (child && providerId !== 'claude') deps.childEnded?.(key)
  if (worked) {
    session.emitPhase()
    session.refreshView()
  }
  return child
}

/** Detaches the child and ends it. */
export const retire = async (session: SessionState): Promise<void> => {
  const child = detachChild(session)
  if (!child) return
  settleBackground(session, session.childState.childId)
  const ended = child.close().catch((error) => session.log('child.close-failed', { error: String(error) }))
  session.childState.addLeaving(ended)
  await ended
}

/** Ends the child; the conversation keeps its slot for the next one. */
export const retireForReplacement = async (session: SessionState): Promise<void> => {
  session.childState.setSwitching(true)
  const gone = retire(session)
  const { gen } = session
  await gone
  if (session.gen === gen) session.childState.setSwitching(false) // else the next one has started, or is being replaced too
}

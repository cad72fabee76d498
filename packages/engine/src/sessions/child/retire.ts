import type { AgentHandle } from '../../agents'
import type { SessionState } from '../state/session-state'
import { settleBackground } from './background-work'

/** Takes the child away from the conversation: from here on nothing it does counts, and none of its work is left. */
export const letGo = (session: SessionState): AgentHandle | null => {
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

/** Lets the child go and ends it. */
export const retire = async (session: SessionState): Promise<void> => {
  const child = letGo(session)
  if (!child) return
  settleBackground(session, session.childState.childId)
  const ended = child.close().catch((error) => session.log('child.close-failed', { error: String(error) }))
  session.childState.addLeaving(ended)
  await ended
}

/** Ends the child to start another one, for which the conversation keeps its place until then. */
export const makeWay = async (session: SessionState): Promise<void> => {
  session.childState.setSwitching(true)
  const gone = retire(session)
  const { gen } = session
  await gone
  if (session.gen === gen) session.childState.setSwitching(false) // else the next one has started, or makes way itself
}

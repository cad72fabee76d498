import type { AgentHandle } from '../../agents'
import { answerInTime } from '../answer-in-time'
import type { SessionState } from '../state/session-state'
import { settleBackground } from './background-work'

/** Detaches the child without ending it: its later events are ignored, and its background tasks no longer count. */
export const detachChild = (session: SessionState): AgentHandle | null => {
  const { child, key, providerId, deps } = session
  const worked = session.backgroundTasks > 0
  session.childState.detach(deps.clock)
  // Makes the child's token for our tool servers invalid, since the child may still run. Claude agents have none.
  if (child && providerId !== 'claude') deps.childEnded?.(key)
  if (worked) {
    session.emitPhase()
    session.refreshView()
  }
  return child
}

/**
 * Ends a detached child. It keeps working for a moment, so the messages that it has not read are withdrawn first. If it
 * read one now, its answer would be ignored, and the next agent would skip the message as done.
 */
export const endChild = async ({ queue, deps }: SessionState, child: AgentHandle): Promise<void> => {
  const unread = [...queue.steeredMsgs.keys()]
  if (unread.length > 0) {
    await Promise.all(unread.map((id) => answerInTime(deps.clock, child.withdraw?.(id))))
  }
  await child.close()
}

/** Detaches the child and ends it. */
export const retire = async (session: SessionState): Promise<void> => {
  const child = detachChild(session)
  if (!child) return
  settleBackground(session, session.childState.childId)
  const ended = endChild(session, child).catch((error) =>
    session.log('child.close-failed', { error: String(error) }),
  )
  session.childState.trackDetachedChild(ended)
  await ended
}

/** Ends the child. The conversation keeps its slot for the next child. */
export const retireForReplacement = async (session: SessionState): Promise<void> => {
  session.childState.setSwitching(true)
  const gone = retire(session)
  const { gen } = session
  await gone
  // If the generation has changed, the next child has started already, or is itself being replaced.
  if (session.gen === gen) session.childState.setSwitching(false)
}

import type { SessionState } from '../state/session-state'
import { hasRunningSubagents, workingInBackground } from './background-work'
import { retire } from './retire'

const IDLE_CLOSE_MS = 30 * 60_000

export const clearIdle = (session: SessionState): void => {
  if (session.idleTimer) session.deps.clock.clearTimeout(session.idleTimer)
  session.idleTimer = null
  session.clearHandoffWait()
}

/**
 * Closes the child of a project's or room's conversation after 30 idle minutes, since an agent program takes a lot of
 * memory.
 */
export const armIdle = (session: SessionState): void => {
  const { child, usesSlots, deps } = session
  clearIdle(session)
  if (!child || !usesSlots) return
  session.idleTimer = deps.clock.setTimeout(() => closeIdle(session), IDLE_CLOSE_MS)
  session.armHandoff()
  deps.onIdle()
}

const closeIdle = (session: SessionState): void => {
  session.idleTimer = null
  if (session.turn || session.phase !== 'idle' || !session.child) return
  if (hasRunningSubagents(session)) return // the timer starts again when they end
  if (workingInBackground(session) || session.plansToWake) {
    armIdle(session)
    return
  }
  session.log('child.idle-close', {})
  void retire(session)
}

/** Whether the child does nothing and no message waits for it. */
export const idleChild = (session: SessionState): boolean =>
  session.hasChild &&
  !session.turn &&
  session.phase === 'idle' &&
  session.held === 0 &&
  !workingInBackground(session)

/** Closes the child if it is idle, so that another conversation can start one. Returns whether it did. */
export const release = (session: SessionState): boolean => {
  if (!idleChild(session)) return false
  clearIdle(session)
  session.log('child.release', {})
  void retire(session)
  return true
}

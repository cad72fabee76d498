import { clearIdle } from './child/idle-close'
import { detachChild, endChild } from './child/retire'
import { endLimitWait } from './limits/limit-wait'
import { endJudging } from './modes/first-message-judge'
import type { SessionState } from './state/session-state'
import { clearQuiet } from './turns/quiet-note'

/**
 * Ends the child and cancels every timer that could start another one. A running turn and held messages stay stored,
 * and continue after the next start of the application.
 */
export const close = async (session: SessionState): Promise<void> => {
  session.closed = true
  session.childState.setSwitching(false)
  clearQuiet(session)
  clearIdle(session)
  endLimitWait(session)
  endJudging(session)
  const child = detachChild(session)
  await Promise.all([session.childState.leaving, child && endChild(session, child)])
}

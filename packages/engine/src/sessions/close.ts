import { clearIdle } from './idle-close'
import { endLimitWait } from './limit-wait'
import { endJudging } from './modes/first-message-judge'
import { clearQuiet } from './quiet-note'
import { letGo } from './retire'
import type { Session } from './session'

/**
 * Ends the child and everything that could start another one. A running turn and the held messages stay stored
 * as they are, for the next start of the application.
 */
export const close = async (session: Session): Promise<void> => {
  session.closed = true
  session.switching = false
  clearQuiet(session)
  clearIdle(session)
  endLimitWait(session)
  endJudging(session)
  await Promise.all([session.leaving, letGo(session)?.close()])
}

import type { SessionState } from '../state/session-state'
import { SESSION_TEXTS } from '../texts'
import { post } from './posting'

const QUIET_MS = 30 * 60_000

export const clearQuiet = (session: SessionState): void => {
  if (session.quietTimer) session.deps.clock.clearTimeout(session.quietTimer)
  session.quietTimer = null
  session.quiet = false
}

/**
 * Restarts the timer that detects a silent agent. After half an hour without events, waiting messages may end its turn
 * (`endStall`). If the turn goes on, the person is told, once in each turn.
 */
export const armQuiet = (session: SessionState): void => {
  clearQuiet(session)
  if (session.closed) return
  session.quietTimer = session.deps.clock.setTimeout(() => {
    session.quietTimer = null
    session.quiet = true
    if (session.held + session.queue.steeredMsgs.size > 0) session.endStall()
    const { turn, quiet } = session // `endStall` may have restarted this timer, which resets `quiet`
    if (!turn || turn.interrupted || turn.quietPosted || !quiet) return
    turn.quietPosted = true
    post(session, 'system', SESSION_TEXTS.quiet, { kind: 'quiet' })
  }, QUIET_MS)
}

import type { SessionState } from '../state/session-state'
import { SESSION_TEXTS } from '../texts'
import { post } from './posting'

const QUIET_MS = 30 * 60_000

export const clearQuiet = (session: SessionState): void => {
  if (session.quietTimer) session.deps.clock.clearTimeout(session.quietTimer)
  session.quietTimer = null
}

/** Tells the person, once in a turn, when the agent has shown nothing for long. */
export const armQuiet = (session: SessionState): void => {
  clearQuiet(session)
  const { turn, deps } = session
  if (!turn || turn.quietPosted) return
  session.quietTimer = deps.clock.setTimeout(() => {
    session.quietTimer = null
    turn.quietPosted = true
    post(session, 'system', SESSION_TEXTS.quiet, { kind: 'quiet' })
  }, QUIET_MS)
}

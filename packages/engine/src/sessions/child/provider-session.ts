import type { SessionState } from '../state/session-state'

/**
 * Stores the new id of the agent session, or null when its record is lost, and forgets what belonged to the old
 * session.
 */
export const setProviderSession = (session: SessionState, id: string | null): void => {
  session.record.setProviderSession(id)
  session.historyState.setContextTokens(null)
  session.refreshView()
}

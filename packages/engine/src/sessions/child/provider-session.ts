import type { SessionState } from '../state/session-state'

/** The agent program goes on under another id, or has no record left; what was known of the earlier one is over. */
export const setProviderSession = (session: SessionState, id: string | null): void => {
  session.record.setProviderSession(id)
  session.historyState.setContextTokens(null)
  session.refreshView()
}

import type { SessionState } from './state/session-state'

/** Runs a callback; logs its error instead of throwing. */
export const guarded = (session: SessionState, event: string, run: () => void): void => {
  try {
    run()
  } catch (error) {
    session.log('session.error', { event, error: String(error) })
  }
}

import type { Session } from './session'

/** Runs one of several things that count on each other's turn; a failure is logged and the next one still runs. */
export const guarded = (session: Session, event: string, run: () => void): void => {
  try {
    run()
  } catch (error) {
    session.log('session.error', { event, error: String(error) })
  }
}

import type { SessionState } from '../state/session-state'
import { hasBegun } from './provider-choice'
import { MODE_COPY } from './texts'

export const setBeta = (session: SessionState, on: boolean): void => {
  if (session.kind !== 'project') throw new Error(MODE_COPY.betaNotHere)
  if (on === session.betaOn) return
  if (isBetaLocked(session)) throw new Error(MODE_COPY.betaLocked)
  session.record.setBeta(on)
  session.log('session.beta', { on })
  session.refreshView()
}

/** Whether the flag can no longer change. A thread gets it from its coordinator. */
export const isBetaLocked = (session: SessionState): boolean => hasBegun(session) || session.isLiveThread

import type { WaitNotice } from '@pelmoria/contract'
import type { ApprovalStore } from '../approvals'
import type { Area } from '../area'
import type { Core } from '../core'
import type { SessionManager } from '../sessions'
import { Glance } from './glance'
import { glanceMethods } from './methods'

interface GlanceNeeds {
  approvals: Pick<ApprovalStore, 'pendingAsked'>
  sessions: Pick<SessionManager, 'placeOf' | 'working'>
  /** Lets the desktop shell notify the person of a waiting approval. */
  waiting?(notice: WaitNotice): void
}

/** Summarises for small displays what waits for the person, and notifies them of new approvals. */
export const glanceArea = ({ emit }: Core, { approvals, sessions, waiting }: GlanceNeeds) => {
  const glance = new Glance({
    pending: () => approvals.pendingAsked(),
    placeOf: (key) => sessions.placeOf(key),
    working: () => sessions.working(),
    emit,
    waiting,
  })
  return { methods: [glanceMethods(glance)], onEvent: glance.onEvent } satisfies Area
}

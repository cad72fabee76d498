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
  /** The desktop shell's notice of a waiting approval. */
  waiting?(notice: WaitNotice): void
}

/** Shows the person what waits for them, wherever they are. */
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

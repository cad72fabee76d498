// The person may approve a call when its agent no longer waits for it. Such a call gets a turn of its own.
import type { Approval } from '@pelmoria/contract'
import { type ApprovalStore, lateCallApprovalId, lateCallTag } from '../../approvals'
import type { SessionState } from '../state/session-state'
import { lateCallNote, SESSION_TEXTS } from '../texts'
import { send } from './send'

/** Asks the agent to repeat the approved call, in a turn with the same origin as the call. */
export const makeLateCall = (
  session: SessionState,
  approval: Approval,
  { late }: Pick<ApprovalStore, 'late'>,
): void => {
  const { id, tool, input, summary } = approval
  const call = late.get(id)
  const tag = lateCallTag(id)
  if (!call || session.hasTag(tag)) return
  const [head = ''] = summary.split('\n')
  send(session, SESSION_TEXTS.allowedLate(head), {
    tag,
    network: call.origin,
    aiNote: lateCallNote(tool, input),
    keepUntil: null,
  })
}

/** Ends the approval with its turn, even if the agent has not used it. */
export const endLateCall = (tag: string | null, { late }: Pick<ApprovalStore, 'late'>): void => {
  const id = lateCallApprovalId(tag)
  if (id !== null) late.remove(id)
}

// The turns in which agents make calls that the person has allowed late.
import type { Approval } from '@pelmoria/contract'
import { type ApprovalStore, lateCallOf, lateCallTag } from '../../approvals'
import type { SessionState } from '../state/session-state'
import { lateCallNote, SESSION_TEXTS } from '../texts'
import { send } from './send'

/** Has the agent make the call, with the rights that it had. */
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

/** With its turn, a consent ends that the agent has not used. */
export const endLateCall = (tag: string | null, { late }: Pick<ApprovalStore, 'late'>): void => {
  const id = lateCallOf(tag)
  if (id !== null) late.remove(id)
}

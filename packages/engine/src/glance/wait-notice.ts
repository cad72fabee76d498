import { type Approval, COPIED_DATA_TOOL, isKeyOf, type WaitNotice } from '@pelmoria/contract'
import { isVaultGated, SECRET_REQUEST } from '../approvals'
import { WAIT_PLACES, WAIT_TEXTS } from './texts'

/** The conversation that an approval belongs to, as far as it is known. */
export interface WaitContext {
  title: string | null
  projectId: string | null
  /** The thread's title if the conversation is a thread of the coordinator, otherwise null. */
  thread: string | null
}

const BY_TOOL = new Map<string, string>([
  ['AskUserQuestion', WAIT_TEXTS.question],
  ['pelmoria_pm_ask', WAIT_TEXTS.pmQuestion],
  ['mail:reply', WAIT_TEXTS.mailReply],
  ['dispatch:resend', WAIT_TEXTS.dispatchResend],
  ['network:remote-work', WAIT_TEXTS.remoteWork],
  [COPIED_DATA_TOOL, WAIT_TEXTS.copiedData],
  [SECRET_REQUEST, WAIT_TEXTS.secretRequest],
])

/** The body of the notice: what the approval is about. */
const waitWhat = ({ tool, sessionKey }: Approval): string => {
  const known = BY_TOOL.get(tool)
  if (known !== undefined) return known
  if (isVaultGated(tool)) return WAIT_TEXTS.secretUse
  return isKeyOf('room', sessionKey) ? WAIT_TEXTS.room : WAIT_TEXTS.approval
}

const noticeTitle = ({ sessionKey }: Approval, title: string | null): string => {
  if (isKeyOf('zun', sessionKey)) return WAIT_PLACES.assistant
  return title?.trim() || (isKeyOf('room', sessionKey) ? WAIT_PLACES.room : WAIT_PLACES.other)
}

export const waitNotice = (approval: Approval, { title, projectId, thread }: WaitContext): WaitNotice => {
  const { id: approvalId, tool, sessionKey } = approval
  const texts =
    thread === null
      ? { title: noticeTitle(approval, title), body: waitWhat(approval) }
      : { title: WAIT_PLACES.thread, body: WAIT_TEXTS.thread(thread) }
  return { approvalId, tool, sessionKey, projectId, ...texts }
}

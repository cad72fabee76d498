import { fields } from '@pelmoria/contract'
import { DRAFT_MAIL, SEND_MAIL } from './tool-names'

/** The files that a mail call names; empty for other tools. */
export const mailAttachments = (tool: string, input: unknown): string[] => {
  const { attachments } = fields(input)
  return isMail(tool) && Array.isArray(attachments)
    ? attachments.filter((path) => typeof path === 'string')
    : []
}

/** Whether files go out with a mail call. A value that is no list of paths counts as some. */
export const hasAttachments = (tool: string, input: unknown): boolean => {
  const { attachments } = fields(input)
  return (
    isMail(tool) && attachments !== undefined && !(Array.isArray(attachments) && attachments.length === 0)
  )
}

const isMail = (tool: string) => tool === SEND_MAIL || tool === DRAFT_MAIL

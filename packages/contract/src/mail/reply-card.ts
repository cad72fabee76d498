import type { MailCategory, MailRef } from './autopilot'

export const MAIL_REPLY_TOOL = 'mail:reply'

/**
 * The input of the approval for a drafted reply. Version and hash make sure that only the text the person saw is sent.
 */
export interface MailReplyCard extends MailRef {
  draftVersion: number
  draftHash: string
  body: string
  show: {
    accountLabel: string
    accountEmail: string
    to: string
    from: string
    subject: string
    summary: string
    category: MailCategory | null
    threadId: string
  }
}

export interface MailDraftEdit extends MailRef {
  body: string
  /** The version of the draft that was edited. */
  version: number
}

/** Limit for all attachments of one mail together. */
export const MAIL_FILES_MAX = 25 * 1024 * 1024

export const MAIL_BOXES = ['inbox', 'sent', 'drafts'] as const
export type MailBox = (typeof MAIL_BOXES)[number]

/** An attachment of a Gmail message, without its content. */
export interface FilePart {
  partId: string
  name: string
  size: number
  mimeType: string
}

export interface MailboxItem {
  accountId: string
  accountLabel: string
  id: string
  threadId: string
  /** Null outside the drafts folder. */
  draftId: string | null
  from: string
  to: string
  subject: string
  date: number
  snippet: string
  unread: boolean
  /** A draft of the mail autopilot. It can be changed and sent only from its approval card. */
  autopilot: boolean
}

/** Gmail's page token for each account id that has more mails. */
export type MailCursor = Record<string, string>

export interface MailboxPage {
  /** Newest first. */
  items: MailboxItem[]
  failed: { accountId: string; label: string; error: string }[]
  next: MailCursor
}

export interface MailThreadMessage {
  id: string
  draftId: string | null
  from: string
  to: string
  cc: string
  bcc: string
  /** The recipient of a reply, with the name: the sender, unless the mail has a Reply-To. */
  replyRecipient: string
  subject: string
  date: number
  text: string
  attachments: FilePart[]
  draft: boolean
  /** The draft can be edited here: saving it would neither shorten it nor change its sender. */
  editable: boolean
  autopilot: boolean
  mine: boolean
}

export interface MailThread {
  accountId: string
  threadId: string
  subject: string
  messages: MailThreadMessage[]
}

export interface MailDraftFields {
  accountId: string
  to: string
  cc?: string
  bcc?: string
  subject: string
  body: string
  /** The draft to replace. */
  draftId?: string
  /** The draft's message id that the person saw. Gmail assigns a new one whenever a draft changes. */
  messageId?: string
  /** The id of the message that a new draft replies to. */
  replyTo?: string
  /** Part ids of the attachments to keep; without it all are kept. */
  keep?: string[]
  /** Ids of finished uploads to attach. */
  uploads?: string[]
}

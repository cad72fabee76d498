/** The most that the files of one mail may weigh together. */
export const MAIL_FILES_MAX = 25 * 1024 * 1024

export const MAIL_BOXES = ['inbox', 'sent', 'drafts'] as const
export type MailBox = (typeof MAIL_BOXES)[number]

/** An attachment of a Gmail message, without its bytes. */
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
  /** Only in the drafts box. */
  draftId: string | null
  from: string
  to: string
  subject: string
  date: number
  snippet: string
  unread: boolean
  /** A draft of the mail autopilot, which only its card may change or send. */
  autopilot: boolean
}

/** Gmail's page token by account id, for the accounts that have more. */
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
  /** Whom a reply goes to, with their names: the sender, unless the mail asks for another. */
  replyRecipient: string
  subject: string
  date: number
  text: string
  attachments: FilePart[]
  draft: boolean
  /** Saving it again would neither shorten it nor change its sender. */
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
  /** The draft's message that the person has seen. Gmail gives every version of a draft another. */
  messageId?: string
  /** The message that a new draft answers. */
  replyTo?: string
  /** Part ids of the draft's files that stay; all stay when it is left out. */
  keep?: string[]
  /** Finished uploads to attach. */
  uploads?: string[]
}

import type { GoogleAccountView, GoogleStatus } from './google-account'
import type { MailBox, MailboxPage, MailCursor, MailDraftFields, MailThread } from './mailbox'

export interface GoogleMethods {
  'google.status': (p: object) => GoogleStatus
  'google.setClient': (p: { json: string }) => { ok: true }
  'google.clearClient': (p: object) => { ok: true }
  /** Returns when the sign-in in the browser has ended. */
  'google.add': (p: { label: string }) => { account: GoogleAccountView }
  'google.remove': (p: { id: string }) => { ok: true }
}

export interface MailboxMethods {
  'mailbox.accounts': (p: object) => { accounts: GoogleAccountView[] }
  'mailbox.list': (p: {
    box: MailBox
    accountId?: string
    query?: string
    max?: number
    cursor?: MailCursor
  }) => MailboxPage
  'mailbox.thread': (p: { accountId: string; threadId: string }) => { thread: MailThread }
  /** `conflict`: nothing was saved, since the draft has changed since the person saw it. */
  'mailbox.saveDraft': (p: MailDraftFields) => { draftId: string; conflict?: true }
  /** `data` is base64. */
  'mailbox.attachment': (p: { accountId: string; messageId: string; partId: string }) => {
    name: string
    mimeType: string
    data: string
  }
  /** Fails when the draft has changed, so that it no longer holds the message `messageId`. */
  'mailbox.sendDraft': (p: { accountId: string; draftId: string; messageId?: string }) => {
    id: string
    threadId: string
  }
  'mailbox.deleteDraft': (p: { accountId: string; draftId: string }) => { ok: true }
}

export interface GoogleEvents {
  /** The OAuth client or the list of accounts has changed. */
  'google.changed': object
  /** A draft was saved, sent or deleted. */
  'mailbox.changed': object
}

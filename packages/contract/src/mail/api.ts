import type { MailItem, MailRef, MailState, MailStatus } from './autopilot'
import type { MailDraftEdit } from './reply-card'

export interface MailMethods {
  'mail.status': (p: object) => MailStatus
  'mail.setAutopilot': (p: { accountId: string; on: boolean; dailyCap?: number; tone?: string }) => MailStatus
  /** Newest first. */
  'mail.items': (p: { state?: MailState }) => { items: MailItem[] }
  /** Changes the draft, and replaces its approval card with one for the new text. */
  'mail.updateDraft': (p: MailDraftEdit) => { item: MailItem }
  'mail.ignore': (p: MailRef) => { item: MailItem }
}

export interface MailEvents {
  /** An item of the autopilot or an account's settings have changed. */
  'mail.changed': object
}

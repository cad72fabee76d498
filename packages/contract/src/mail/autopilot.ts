export const MAIL_STATES = [
  'new',
  'reading',
  'read',
  'drafted',
  'sending',
  'sent',
  'ignored',
  'answered-elsewhere',
  'failed',
  'capped',
] as const
export type MailState = (typeof MAIL_STATES)[number]

export const MAIL_CATEGORIES = ['답장 필요', '참고', '일정', '청구', '기타'] as const
export type MailCategory = (typeof MAIL_CATEGORIES)[number]

export const mailCategoryOf = (value: unknown): MailCategory | null =>
  MAIL_CATEGORIES.find((category) => category === value) ?? null

/** The longest reply, in characters. */
export const DRAFT_MAX = 10_000
export const MAIL_TONE_MAX = 1000
export const MAIL_CAP_MAX = 500

export const isDailyCap = (value: unknown): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= MAIL_CAP_MAX

export interface MailRef {
  accountId: string
  messageId: string
}

/** A mail that the autopilot handles. */
export interface MailItem extends MailRef {
  threadId: string
  state: MailState
  from: string
  subject: string
  receivedAt: number
  summary: string | null
  category: MailCategory | null
  /** The Gmail draft of the reply. Once the state is "sent", the id of the sent message. */
  draftId: string | null
  /** 0 until there is a draft; raised with each rewrite. */
  draftVersion: number
  draftHash: string | null
  draftBody: string | null
  /** The recipients of the reply. */
  replyTo: string | null
  /** The only valid approval card for the draft. */
  approvalId: string | null
  /** How often the autopilot started to read the mail. */
  tries: number
  error: string | null
  createdAt: number
  updatedAt: number
}

export interface MailAccountStatus {
  accountId: string
  label: string
  email: string
  /** The autopilot runs for this account on this PC. */
  on: boolean
  dailyCap: number
  tone: string
  readToday: number
  cappedToday: number
  /** The id of another PC whose autopilot already handles the account. */
  otherPc: string | null
}

export interface MailStatus {
  accounts: MailAccountStatus[]
}

import { fields, type MailReplyCard } from '@pelmoria/contract'

export type ShownReply = Omit<MailReplyCard, 'show'> & Partial<Pick<MailReplyCard, 'show'>>

/** Reads an approval's input as a drafted reply; null if it is not one. */
export const mailCardOf = (input: unknown): ShownReply | null => {
  const { accountId, messageId, body, draftVersion } = fields(input)
  const whole = [accountId, messageId, body].every((value) => typeof value === 'string')
  return whole && typeof draftVersion === 'number' ? (input as ShownReply) : null
}

export const gmailUrl = (email: string, threadId: string): string =>
  `https://mail.google.com/mail/u/${encodeURIComponent(email)}/#all/${encodeURIComponent(threadId)}`

import type { MailItem } from '@pelmoria/contract'
import { sha256 } from '../core'
import { buildMime, type GmailMessage, gmail, header } from '../google'
import type { MailContext } from './mail-context'
import { MAIL_META_HEADERS } from './skip-rules'
import { MAIL_COPY } from './texts'

export const draftHash = (body: string): string => sha256(body)

export const replySubject = (subject: string): string =>
  /^\s*re\s*:/i.test(subject) ? subject.trim() : `Re: ${subject.trim()}`

/** The raw reply mail. `to` and `subject` must come from the mail's headers, never from the AI's answer. */
export const replyRaw = (
  { payload }: GmailMessage,
  reply: { from: string; to: string; subject: string; body: string },
): string =>
  buildMime({ to: reply.to, subject: replySubject(reply.subject), body: reply.body }, reply.from, {
    messageId: header(payload, 'Message-ID'),
    references: header(payload, 'References'),
  })

/** Replaces the content of the item's Gmail draft with the reply. */
export const writeReply = async (context: MailContext, item: MailItem, body: string): Promise<void> => {
  const { accountId, messageId, threadId, draftId, replyTo: to, subject } = item
  if (!draftId || !to) throw new Error(MAIL_COPY.notDrafted)
  const { email: from } = context.requireAccount(accountId)
  const mail = await gmail.getMessage(context.api(accountId), messageId, 'metadata', MAIL_META_HEADERS)
  await gmail.updateDraft(
    context.api(accountId),
    draftId,
    replyRaw(mail, { from, to, subject, body }),
    threadId,
  )
}

import type { MailItem } from '@pelmoria/contract'
import { addressesOf, type GmailMessage, gmail, hasLabel, header, orGone } from '../google'
import type { MailContext } from './mail-context'

/** Whether the message is addressed to somebody of the list. Forwarding a mail to others is no answer to it. */
const isAddressedTo = ({ payload }: GmailMessage, list: string): boolean => {
  const wanted = addressesOf(list.toLowerCase())
  const recipients = ['To', 'Cc', 'Bcc'].flatMap((name) => addressesOf(header(payload, name).toLowerCase()))
  return recipients.some((address) => wanted.includes(address))
}

/** The latest reply to the mail's sender after the mail. The autopilot's own replies do not count. */
export const answeredAfter = async (
  context: MailContext,
  {
    accountId,
    messageId,
    threadId,
    receivedAt,
    replyTo,
  }: Pick<MailItem, 'accountId' | 'messageId' | 'threadId' | 'receivedAt' | 'replyTo'>,
): Promise<GmailMessage | undefined> => {
  // A deleted thread has no reply.
  const thread = await gmail.getThread(context.api(accountId), threadId).catch(orGone)
  const known = [
    messageId,
    ...context.store.inThread(accountId, threadId, 'sent').map(({ draftId }) => draftId),
  ]
  return thread?.messages?.findLast(
    (message) =>
      !known.includes(message.id) &&
      hasLabel(message, 'SENT') &&
      !hasLabel(message, 'DRAFT') &&
      Number(message.internalDate) > receivedAt &&
      isAddressedTo(message, replyTo ?? ''),
  )
}

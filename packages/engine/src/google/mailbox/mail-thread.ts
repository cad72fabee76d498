import type { GoogleAccountView, MailThread, MailThreadMessage } from '@pelmoria/contract'
import { addressOf } from '../gmail/addresses'
import { bodyOf, fileParts, hasLabel, header } from '../gmail/message-parts'
import type { GmailMessage } from '../gmail/records'
import { getThreadFull, threadDrafts } from '../gmail/requests'
import { type GoogleApiHandle, TEXT_MAX } from '../google-api'

/**
 * Whether the draft is sent from the account's main address. A draft from another address cannot be edited here, since
 * saving would change its sender.
 */
const fromSelf = (from: string, email: string): boolean =>
  ['', email].includes((/<([^<>]*)>/.exec(from)?.[1] ?? from).trim().toLowerCase())

/** Restores the quotes around the last person's name, which Gmail drops. Bare addresses before it stay as they are. */
const withQuotes = (people: string): string => {
  const [before = '', address, more] = people.split(/(?=<)/)
  const pieces = before.split(',')
  const start = Math.min(pieces.findLastIndex((piece) => piece.includes('@')) + 1, pieces.length - 1)
  const name = pieces.slice(start).join(',').trim()
  if (!address || more || people.includes('"') || !/[,;:@]/.test(name)) return people
  return [...pieces.slice(0, start), ` "${name}" ${address}`].join(',').trim()
}

/** Gmail drops the quotes of non-ASCII names. A comma in such a name would then split the list. */
const withQuotedNames = (list: string): string =>
  list
    .split(/(?<=>)\s*,\s*/)
    .map(withQuotes)
    .join(', ')

export const readThread = async (
  api: GoogleApiHandle,
  account: GoogleAccountView,
  threadId: string,
  isAutopilot: (draftId: string) => boolean,
): Promise<MailThread> => {
  const kept = (await getThreadFull(api, threadId)).filter((message) => !hasLabel(message, 'TRASH'))
  const draftIds = kept.some((message) => hasLabel(message, 'DRAFT'))
    ? await threadDrafts(api, threadId)
    : undefined
  const email = account.email.toLowerCase()

  const view = async (message: GmailMessage): Promise<MailThreadMessage> => {
    const { id, payload } = message
    const from = header(payload, 'From')
    const draftId = draftIds?.get(id) ?? null
    const replyTo = header(payload, 'Reply-To')
    const { text } = await bodyOf(payload)
    return {
      id,
      draftId,
      from,
      to: withQuotedNames(header(payload, 'To')),
      cc: withQuotedNames(header(payload, 'Cc')),
      bcc: withQuotedNames(header(payload, 'Bcc')),
      replyRecipient: withQuotedNames(addressOf(replyTo) ? replyTo : from),
      subject: header(payload, 'Subject'),
      date: Number(message.internalDate) || 0,
      text: text.length > TEXT_MAX ? `${text.slice(0, TEXT_MAX)}\n…` : text,
      attachments: fileParts(payload),
      draft: hasLabel(message, 'DRAFT'),
      editable: text.length <= TEXT_MAX && fromSelf(from, email),
      autopilot: draftId !== null && isAutopilot(draftId),
      mine: hasLabel(message, 'SENT') || addressOf(from) === email,
    }
  }
  const messages = await Promise.all(kept.map(view))
  return { accountId: account.id, threadId, subject: messages[0]?.subject ?? '', messages }
}

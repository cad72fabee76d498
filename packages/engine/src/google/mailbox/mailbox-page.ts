import type { GoogleAccountView, MailBox, MailboxItem } from '@pelmoria/contract'
import { hasLabel, header } from '../gmail/message-parts'
import { getMessage, listDrafts, listInLabel } from '../gmail/requests'
import { type GoogleApiHandle, orGone } from '../google-api'

const META = ['From', 'To', 'Subject']
/** Gmail rejects requests of an account that sends many at once. */
const READS_AT_ONCE = 5

/** Maps with limited concurrency. Results keep the order of the list; after a failure no further call starts. */
const mapLimited = async <Entry, Result>(
  entries: Entry[],
  limit: number,
  read: (entry: Entry) => Promise<Result>,
) => {
  const results: Result[] = []
  const waiting = [...entries.entries()]
  const work = async () => {
    for (let next = waiting.shift(); next; next = waiting.shift()) results[next[0]] = await read(next[1])
  }
  await Promise.all(Array.from({ length: limit }, work)).finally(() => waiting.splice(0))
  return results
}

interface PageQuery {
  box: MailBox
  query: string
  max: number
  pageToken?: string
}

const listEntries = async (api: GoogleApiHandle, { box, query, max, pageToken }: PageQuery) => {
  if (box === 'drafts') {
    const { drafts, next } = await listDrafts(api, query, max, pageToken)
    return {
      entries: drafts.flatMap(({ id, message }) => (message ? { id: message.id, draftId: id } : [])),
      next,
    }
  }
  const { refs, next } = await listInLabel(api, box === 'inbox' ? 'INBOX' : 'SENT', query, max, pageToken)
  return { entries: refs.map(({ id }) => ({ id, draftId: null })), next }
}

/** One page of one account's box. */
export const accountPage = async (
  api: GoogleApiHandle,
  account: GoogleAccountView,
  query: PageQuery,
  isAutopilot: (draftId: string) => boolean,
) => {
  const { entries, next } = await listEntries(api, query)
  const read = async ({ id, draftId }: Pick<MailboxItem, 'id' | 'draftId'>): Promise<MailboxItem[]> => {
    // Each write of a draft replaces its message, so the listed one may be gone.
    const message = await getMessage(api, id, 'metadata', META).catch(orGone)
    if (!message) return []
    const item = {
      accountId: account.id,
      accountLabel: account.label,
      id,
      threadId: message.threadId,
      draftId,
      from: header(message.payload, 'From'),
      to: header(message.payload, 'To'),
      subject: header(message.payload, 'Subject'),
      date: Number(message.internalDate) || 0,
      snippet: message.snippet ?? '',
      unread: hasLabel(message, 'UNREAD'),
      autopilot: draftId !== null && isAutopilot(draftId),
    }
    return [item]
  }
  return { items: (await mapLimited(entries, READS_AT_ONCE, read)).flat(), next }
}

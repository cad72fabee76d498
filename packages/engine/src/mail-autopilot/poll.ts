/*
 * Turns new Gmail messages of one account into stored items. The history since the saved id, or a
 * recent inbox listing if that id has expired, feeds one shared step that filters, fetches and
 * stores. The saved id moves on only after that step, and mails stored by an earlier, broken run
 * are passed over. Mails above the daily cap are stored too, but as 'capped'.
 */
import { cut, localDate, localTime } from '../core'
import { type GmailMessage, gmail, header, orGone } from '../google'
import { stillOwnsAccount } from './account-switch'
import type { MailContext } from './mail-context'
import { inInbox, MAIL_META_HEADERS, skipReason } from './skip-rules'
import { MAIL_COPY } from './texts'

const RESYNC_QUERY = 'in:inbox newer_than:1d'
const RESYNC_MAX = 50
const HEADER_MAX = 300

/** Stores the mail that arrived since the last poll. After a failure the next poll reads the same history again. */
export const poll = async (context: MailContext, accountId: string): Promise<void> => {
  const account = context.store.account(accountId)
  const { historyId, enabledAt } = account
  if (!historyId || !(await stillOwnsAccount(context, account))) return

  const history = await readHistory(context, accountId, historyId).catch(orGone)
  // Without a recorded switch-on time the limit is now, so the resync takes in no older mail.
  if (!history) return resync(context, accountId, historyId, enabledAt ?? context.deps.clock.now())
  await storeNewMail(context, accountId, history.added)
  if (history.last !== historyId) context.store.advanceHistory(accountId, historyId, history.last)
}

const readHistory = async (context: MailContext, accountId: string, from: string) => {
  const added: GmailMessage[] = []
  // Starts at `from`, so if no page names an id, the caller sees no change and leaves the saved id
  // alone.
  let last = from
  let pageToken: string | undefined
  do {
    const page = await gmail.listHistory(context.api(accountId), from, pageToken)
    for (const { messagesAdded = [] } of page.history ?? [])
      added.push(...messagesAdded.map(({ message }) => message))
    last = page.historyId ?? last
    pageToken = page.nextPageToken
  } while (pageToken)
  return { added, last }
}

/** Reads the last day's inbox instead when Gmail no longer knows the history id. */
const resync = async (
  context: MailContext,
  accountId: string,
  expiredHistoryId: string,
  since: number,
): Promise<void> => {
  // Take the new id before listing. A mail that arrives in between is then met twice and stored
  // once; the other way round it would be missed.
  const { historyId } = await gmail.getProfile(context.api(accountId))
  const refs = await gmail.listMessageIds(context.api(accountId), RESYNC_QUERY, RESYNC_MAX)
  // The listing is newest first. Reversed, the oldest mails are stored first and the cap falls on
  // the latest.
  await storeNewMail(context, accountId, refs.toReversed(), since)
  context.store.advanceHistory(accountId, expiredHistoryId, historyId)
  context.log('mail.resync', { accountId, seen: refs.length })
}

const storeNewMail = async (
  context: MailContext,
  accountId: string,
  refs: GmailMessage[],
  since?: number,
): Promise<void> => {
  const ownAddresses = context.deps.google.list().map(({ email }) => email)
  const reasonToSkip = (mail: GmailMessage) =>
    since === undefined || Number(mail.internalDate) >= since ? skipReason(mail, ownAddresses) : 'before-on'
  // The store knows only stored mails, so without this set a skipped mail that occurs twice would
  // be fetched and logged twice.
  const met = new Set<string>()
  let added = false
  try {
    for (const ref of refs) {
      if (met.has(ref.id)) continue
      met.add(ref.id)
      // A ref without labels cannot be judged yet and is fetched first.
      if ((ref.labelIds && !inInbox(ref)) || context.store.has(accountId, ref.id)) continue
      const mail = await gmail
        .getMessage(context.api(accountId), ref.id, 'metadata', MAIL_META_HEADERS)
        .catch(orGone)
      const why = mail ? reasonToSkip(mail) : 'gone'
      if (!mail || why) context.log('mail.skip', { accountId, why })
      else if (storeMail(context, accountId, mail)) added = true
    }
  } finally {
    // Also runs when a later fetch fails, so the mails stored before it still show up.
    if (added) context.emitChanged()
  }
}

/** Returns false if the mail is stored already. */
const storeMail = (context: MailContext, accountId: string, mail: GmailMessage): boolean => {
  const { store } = context
  const now = context.deps.clock.now()
  const arrived = Number(mail.internalDate)
  const item = {
    accountId,
    messageId: mail.id,
    threadId: mail.threadId,
    from: cut(header(mail.payload, 'From'), HEADER_MAX),
    subject: cut(header(mail.payload, 'Subject'), HEADER_MAX),
    receivedAt: Number.isFinite(arrived) && arrived > 0 ? arrived : now,
  }
  // Read again for each mail, since the previous one may have raised `cappedCount`.
  const account = store.account(accountId)
  // With a cap of 20, a count of 19 still lets the mail in normally; at 20 it becomes 'capped'.
  if (store.countSince(accountId, localTime(now, 0)) < account.dailyCap) return store.add(item)

  if (!store.add(item, 'capped')) return false
  const cappedDay = localDate(now)
  // Starts again at 1 on a new day, so the person is notified once a day, at the first capped
  // mail.
  const cappedCount = account.cappedDay === cappedDay ? account.cappedCount + 1 : 1
  store.saveAccount({ accountId, cappedDay, cappedCount })
  if (cappedCount === 1) context.notify(MAIL_COPY.capped(context.labelOf(accountId), account.dailyCap))
  return true
}

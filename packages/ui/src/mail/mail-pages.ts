// The loaded pages of several accounts as one list.
import type { MailboxItem, MailboxPage } from '@pelmoria/contract'

export const NO_MAIL: MailboxPage = { items: [], failed: [], next: {} }

export const itemKey = ({ accountId, id }: MailboxItem) => `${accountId}:${id}`

const newestFirst = (items: MailboxItem[]) => items.toSorted((a, b) => b.date - a.date)

const ofAccount = (items: MailboxItem[], id: string) => items.filter(({ accountId }) => accountId === id)

const oldestDate = (items: MailboxItem[]) => Math.min(...items.map(({ date }) => date))

export const hasMore = ({ next }: MailboxPage): boolean => Object.keys(next).length > 0

/** A reloaded first page, followed by the older mail that was already loaded. */
export const refreshedMail = (old: MailboxPage, fresh: MailboxPage): MailboxPage => {
  const items = [...fresh.items]
  const next = { ...fresh.next }
  // An account without a cursor was loaded completely, so there is no older mail to add.
  for (const accountId of Object.keys(fresh.next)) {
    const first = ofAccount(fresh.items, accountId)
    if (first.length === 0) continue
    const end = oldestDate(first)
    const deeper = ofAccount(old.items, accountId).filter(
      ({ date, draftId }) => date < end && !(draftId && first.some((item) => item.draftId === draftId)),
    )
    if (deeper.length === 0) continue
    items.push(...deeper)
    const cursor = old.next[accountId]
    if (cursor) next[accountId] = cursor
    else delete next[accountId]
  }
  return { ...fresh, items: newestFirst(items), next }
}

/**
 * Adds the next page of each account. The accounts in `old.next` have been asked again, so their earlier failures go.
 */
export const withMore = (old: MailboxPage, more: MailboxPage): MailboxPage => {
  const loaded = new Set(old.items.map(itemKey))
  return {
    items: newestFirst([...old.items, ...more.items.filter((item) => !loaded.has(itemKey(item)))]),
    failed: [...old.failed.filter(({ accountId }) => !(accountId in old.next)), ...more.failed],
    next: more.next,
  }
}

/** The mail down to the date that all accounts have reached, so that the list has no gaps. */
export const shownMail = ({ items, next }: MailboxPage): MailboxItem[] => {
  const ends = Object.keys(next).map((accountId) => oldestDate(ofAccount(items, accountId)))
  const cutoff = Math.max(...ends.filter(Number.isFinite))
  return items.filter(({ date }) => date >= cutoff)
}

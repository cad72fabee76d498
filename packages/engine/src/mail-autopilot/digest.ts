/*
 * Builds the text of one digest note: first the mails that were read, under a count by category,
 * then those that could not be read. A part is left out when its list is empty.
 */
import type { MailItem } from '@pelmoria/contract'
import { line, MAIL_COPY } from './texts'

const LISTED_MAX = 10

/** The note on the mails that were read without a draft, and on those that could not be read. */
export const digestText = (
  read: MailItem[],
  unreadable: MailItem[],
  labelOf: (accountId: string) => string,
): string => {
  const named = (item: MailItem) => MAIL_COPY.digestMail(labelOf(item.accountId), item)
  const lines: string[] = []
  if (read.length > 0) {
    lines.push(MAIL_COPY.digestHead(read.length, categoryCounts(read)))
    lines.push(...read.slice(0, LISTED_MAX).map((item) => `${named(item)}: ${line(item.summary)}`))
    // With 12 mails, ten are listed and this line counts the other 2.
    if (read.length > LISTED_MAX) lines.push(MAIL_COPY.digestRest(read.length - LISTED_MAX))
  }
  if (unreadable.length > 0)
    lines.push(MAIL_COPY.unread(unreadable.length), ...unreadable.slice(0, LISTED_MAX).map(named))
  return lines.join('\n')
}

/**
 * Categories keep the order of their first mail: A, B, A gives "A 2, B 1".
 */
const categoryCounts = (items: MailItem[]): string => {
  const counts = new Map<string, number>()
  for (const item of items) {
    const category = item.category ?? '기타'
    counts.set(category, (counts.get(category) ?? 0) + 1)
  }
  return [...counts].map((pair) => pair.join(' ')).join(', ')
}

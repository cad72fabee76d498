/*
 * Builds the Markdown of the morning card and two id lists from the decision groups, reading no
 * clock itself: the caller passes `now`. The items of all groups are pooled and the open ones
 * sorted by age once, so the old and the oldest sections both inherit that order. The text is then
 * joined from paragraphs, of which those with nothing to report drop out.
 */
import type { DecisionGroup, DecisionItem } from '@pelmoria/contract'
import { oneLine } from '../core'
import { DECISIONS_COPY as COPY } from './texts'

export interface MorningDigest {
  /** Markdown. */
  text: string
  /** The approvals that have waited for days, oldest first. */
  old: string[]
  /** The ids of all open approvals. */
  openIds: string[]
}

export const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS
const OLDEST_SHOWN = 3

export const isOpen = (item: Pick<DecisionItem, 'snoozedUntil' | 'dismissedAt'>): boolean =>
  item.snoozedUntil === null && item.dismissedAt === null

/** Names and notices must not break the card's Markdown. */
const plain = (text: string): string => oneLine(text.replace(/[\\`*_[\]()<>#!|~]/g, ' ')).trim()

/**
 * Rounds down: 50 hours give `days(2)`, 90 minutes `hours(1)`, and under an hour `hours(0)`.
 */
const ageText = (ms: number): string =>
  ms >= DAY_MS ? COPY.days(Math.floor(ms / DAY_MS)) : COPY.hours(Math.floor(ms / HOUR_MS))

const groupLines = ({ name, pm, items }: DecisionGroup): string[] => {
  const count = items.filter(isOpen).length
  // `||` rather than `??`, so that an empty `next` falls back to `done`.
  const brief = plain(pm?.next || pm?.done || '')
  return count === 0 ? [] : [`- ${COPY.group(plain(name), count)}${brief && COPY.pm(brief)}`]
}

export const morningDigest = (
  groups: readonly DecisionGroup[],
  now: number,
  handledYesterday: number,
): MorningDigest | null => {
  const items = groups.flatMap((group) => group.items)
  // Null only without any items; if all are snoozed or dismissed, a card with a count of 0 still
  // results.
  if (items.length === 0) return null
  const open = items.filter(isOpen)
  const byAge = [...open].sort((a, b) => a.askedAt - b.askedAt)
  const old = byAge.filter((item) => item.old)
  const oldest = byAge.filter((item) => !item.old).slice(0, OLDEST_SHOWN)
  // An item both snoozed and dismissed counts in both numbers.
  const snoozed = items.filter(({ snoozedUntil }) => snoozedUntil !== null).length
  const aside = items.filter(({ dismissedAt }) => dismissedAt !== null).length
  const itemLine = ({ where, askedAt }: DecisionItem) =>
    `- ${plain(where.title)} · ${plain(where.what)} — ${ageText(now - askedAt)}`

  const paragraphs = [
    old.length > 0 && [COPY.oldHead, ...old.map(itemLine)],
    [COPY.waiting(open.length), ...groups.flatMap(groupLines)],
    snoozed + aside > 0 && [COPY.heldBack(snoozed, aside)],
    oldest.length > 0 && [COPY.oldestHead, ...oldest.map(itemLine)],
    [COPY.yesterday(handledYesterday)],
    [COPY.where],
  ]
  const idOf = ({ approval }: DecisionItem) => approval.id
  return {
    text: paragraphs.flatMap((lines) => (lines ? lines.join('\n') : [])).join('\n\n'),
    old: old.map(idOf),
    openIds: open.map(idOf),
  }
}

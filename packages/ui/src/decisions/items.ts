import { type DecisionGroup, type DecisionItem, type DecisionsView, isKeyOf } from '@pelmoria/contract'
import type { Route } from '../routes/route'

export type OpenTarget = Route<'zun' | 'session'>
export type PlacedItem = { item: DecisionItem; group: DecisionGroup }

/** True for an item that is snoozed or set aside: it is still pending, but causes no reminders. */
export const isHeld = ({ snoozedUntil, dismissedAt }: DecisionItem) =>
  snoozedUntil !== null || dismissedAt !== null

/** Open items first, then the held ones; the oldest first in each. */
export const order = (items: readonly DecisionItem[]) =>
  items.toSorted((a, b) => Number(isHeld(a)) - Number(isHeld(b)) || a.askedAt - b.askedAt)

export const placedItems = ({ groups }: DecisionsView): PlacedItem[] =>
  groups.flatMap((group) => group.items.map((item) => ({ item, group })))

/** The chat in which an item waits. Rooms and other places have none. */
export const openTarget = (
  { approval }: DecisionItem,
  { kind, projectId }: DecisionGroup,
): OpenTarget | undefined => {
  if (isKeyOf('zun', approval.sessionKey)) return { kind: 'zun' }
  return kind === 'project' && projectId
    ? { kind: 'session', key: approval.sessionKey, projectId }
    : undefined
}

/** Where an item waits, for a list that mixes several projects. */
export const placeOf = ({ where }: DecisionItem, { kind, name }: DecisionGroup) =>
  kind === 'project' ? `${name} · ${where.title}` : where.title

/** The text for a date and time. */
export const when = (time: number) =>
  new Date(time).toLocaleString('ko-KR', {
    month: 'numeric',
    day: 'numeric',
    weekday: 'short',
    hour: 'numeric',
    minute: '2-digit',
  })

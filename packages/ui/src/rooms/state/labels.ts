import { clustersOf, type Room, type RoomDocument } from '@pelmoria/contract'
import { ROOM } from '../texts'

const DAY_MS = 24 * 60 * 60_000
const WEEKDAYS = '일월화수목금토'

export const roomTitle = (room: Room): string => room.dm?.name ?? room.name

/** The kind of room, or its number of members. */
export const roomLine = ({ repo, dm, members }: Room): string => {
  if (repo) return ROOM.projectRoom(repo)
  return dm ? ROOM.dmShort : ROOM.people(members)
}

export const initialOf = (name: string): string => clustersOf(name.trim())[0] ?? '?'

export const timeText = (iso: string): string => {
  const time = new Date(iso)
  const hour = time.getHours()
  return `${hour < 12 ? '오전' : '오후'} ${hour % 12 || 12}:${String(time.getMinutes()).padStart(2, '0')}`
}

/** The start of the local calendar day, in milliseconds. */
export const dayOf = (time: string | number): number => new Date(time).setHours(0, 0, 0, 0)

const monthAndDay = (date: Date) => `${date.getMonth() + 1}월 ${date.getDate()}일`

export const dayText = (iso: string, now = Date.now()): string => {
  const daysAgo = Math.round((dayOf(now) - dayOf(iso)) / DAY_MS)
  if (daysAgo === 0) return ROOM.today
  if (daysAgo === 1) return ROOM.yesterday
  const date = new Date(iso)
  const year = date.getFullYear() === new Date(now).getFullYear() ? '' : `${date.getFullYear()}년 `
  return `${year}${monthAndDay(date)} (${WEEKDAYS[date.getDay()]})`
}

/** The clock time for today, else the date. */
export const whenText = (iso: string | null | undefined, now = Date.now()): string | null => {
  if (!iso) return null
  return dayOf(iso) === dayOf(now) ? timeText(iso) : monthAndDay(new Date(iso))
}

export const documentLine = ({ createdBy, updatedAt }: RoomDocument): string =>
  [createdBy, timeText(updatedAt)].filter(Boolean).join(' · ')

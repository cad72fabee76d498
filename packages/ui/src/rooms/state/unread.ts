import { fields, type LiveRoomEntry, type Room } from '@pelmoria/contract'
import { useStored } from '../../sidebar/use-stored'
import type { LiveRooms } from './use-live'

const SEEN_KEY = 'pelmoria.rooms.seen'

/** For each room, the time of the newest message that the person has seen. Used while live rooms are unavailable. */
type Seen = Record<string, string>

export const hasUnreadMessages = ({ lastMessageAt, readAt }: LiveRoomEntry): boolean =>
  lastMessageAt !== null && (readAt === null || lastMessageAt > readAt)

/** Rooms without a read mark never count as unread. `neverRead` lists them, so that they get their first mark. */
export const unreadLive = (rooms: LiveRooms) => {
  const unread = new Set<string>()
  const neverRead: string[] = []
  for (const room of rooms.values()) {
    if (!room.hasRead) neverRead.push(room.id)
    else if (hasUnreadMessages(room)) unread.add(room.id)
  }
  return { unread, neverRead }
}

/** A room that appears for the first time counts as read. */
export const unreadRooms = (rooms: readonly Room[], before: Seen) => {
  const unread = new Set<string>()
  const seen = { ...before }
  for (const { id, lastMessageAt } of rooms) {
    if (!lastMessageAt) continue
    seen[id] ??= lastMessageAt
    if (lastMessageAt > seen[id]) unread.add(id)
  }
  return { unread, seen }
}

export const readSeen = (stored: string | null): Seen => {
  try {
    return fields(JSON.parse(stored ?? '{}')) as Seen
  } catch {
    return {} // every room then counts as read
  }
}

export const useSeen = () => {
  const [seen, save] = useStored(SEEN_KEY, readSeen, JSON.stringify)
  return { seen, save }
}

import type { LiveRoomEntry } from '@pelmoria/contract'
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import type { LiveClient } from '../client/engine-live'
import type { RoomsApi } from '../client/rooms-api'

export type LiveRooms = ReadonlyMap<string, LiveRoomEntry>

const subscribeToNothing = () => () => {}
const NOBODY: string[] = []
const NOBODY_ONLINE: ReadonlySet<string> = new Set()

/**
 * The live client, or null while it is unavailable. After an outage it is a new object, so that hooks subscribe again.
 */
export const useLive = ({ live }: RoomsApi): LiveClient | null => {
  const generation = useSyncExternalStore(live?.onFailed ?? subscribeToNothing, () =>
    !live || live.failed() ? null : live.generation(),
  )
  return useMemo(() => {
    if (!live || generation === null) return null
    return generation > 0 ? { ...live } : live
  }, [live, generation])
}

/** The person's rooms with their read marks; null while live rooms are unavailable. */
export const useLiveRooms = (rooms: RoomsApi): LiveRooms | null => {
  const live = useLive(rooms)
  const [received, setReceived] = useState<{ from: LiveClient; entries: LiveRooms }>()
  useEffect(
    () =>
      live?.onRooms(
        (entries) => setReceived({ from: live, entries: new Map(entries.map((entry) => [entry.id, entry])) }),
        () => setReceived(undefined),
      ),
    [live],
  )
  return received?.from === live ? received.entries : null
}

/** The user ids of those who are typing in the room. */
export const useTyping = (live: LiveClient | null, roomId: string): string[] => {
  const [received, setReceived] = useState({ roomId, userIds: NOBODY })
  useEffect(
    () =>
      live?.onTyping(roomId, (userIds) =>
        setReceived((last) =>
          last.roomId === roomId && last.userIds.join() === userIds.join() ? last : { roomId, userIds },
        ),
      ),
    [live, roomId],
  )
  return live && received.roomId === roomId ? received.userIds : NOBODY
}

/** The ids of those users who are online. */
export const usePresence = (live: LiveClient | null, userIds: readonly string[]): ReadonlySet<string> => {
  const key = [...new Set(userIds)].sort().join()
  const [latest, setLatest] = useState({ key, online: NOBODY_ONLINE })
  useEffect(() => {
    if (key) return live?.presence(key.split(','), (online) => setLatest({ key, online }))
  }, [live, key])
  return live && latest.key === key ? latest.online : NOBODY_ONLINE
}

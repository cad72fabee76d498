import { useEffect, useRef, useSyncExternalStore } from 'react'
import type { RoomsApi } from '../client/rooms-api'
import { hasNews } from '../state/unread'
import { useLive, useLiveRooms } from '../state/use-live'

const onVisibility = (changed: () => void) => {
  document.addEventListener('visibilitychange', changed)
  return () => document.removeEventListener('visibilitychange', changed)
}

/** Else a room left open on this PC would never be unread on the person's other devices. */
const isWindowSeen = () => document.visibilityState === 'visible'

/** Marks the room read, once for each newest message. A mark that fails is tried again with the next change. */
export const useReadMark = (rooms: RoomsApi, roomId: string, newestId: string | null): void => {
  const session = useLive(rooms)
  const entry = useLiveRooms(rooms)?.get(roomId)
  const requested = useRef<string>(undefined)
  const seen = useSyncExternalStore(onVisibility, isWindowSeen)
  useEffect(() => {
    if (!seen || !session || !entry || (entry.hasRead && !hasNews(entry))) return
    const key = `${entry.id}|${entry.lastMessageAt ?? ''}`
    if (requested.current === key) return
    requested.current = key
    session.markRead(entry.id, newestId).catch(() => {
      if (requested.current === key) requested.current = undefined
    })
  }, [seen, session, entry, newestId])
}

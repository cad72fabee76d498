import { useContext, useEffect, useRef, useSyncExternalStore } from 'react'
import { InFront } from '../../other-pcs/in-front'
import type { RoomsApi } from '../client/rooms-api'
import { hasUnreadMessages } from '../state/unread'
import { useLive, useLiveRooms } from '../state/use-live'

const subscribeToVisibility = (changed: () => void) => {
  document.addEventListener('visibilitychange', changed)
  return () => document.removeEventListener('visibilitychange', changed)
}

/**
 * Marks the room as read, but only while the person can see it: otherwise a room left open on this PC would never be
 * unread on their other devices. Each newest message is marked once. A failed call is repeated at the next change.
 */
export const useReadMark = (
  rooms: RoomsApi,
  roomId: string,
  newestId: string | null,
  shown: boolean,
): void => {
  const session = useLive(rooms)
  const entry = useLiveRooms(rooms)?.get(roomId)
  const requested = useRef<string>(undefined)
  const isWindowSeen = useSyncExternalStore(
    subscribeToVisibility,
    () => document.visibilityState === 'visible',
  )
  const seen = useContext(InFront) && isWindowSeen && shown
  useEffect(() => {
    if (!seen || !session || !entry || (entry.hasRead && !hasUnreadMessages(entry))) return
    const key = `${entry.id}|${entry.lastMessageAt ?? ''}`
    if (requested.current === key) return
    requested.current = key
    session.markRead(entry.id, newestId).catch(() => {
      if (requested.current === key) requested.current = undefined
    })
  }, [seen, session, entry, newestId])
}

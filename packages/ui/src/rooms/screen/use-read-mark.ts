import { useEffect, useRef } from 'react'
import type { RoomsApi } from '../client/rooms-api'
import { hasNews } from '../state/unread'
import { useLive, useLiveRooms } from '../state/use-live'

/** Marks the room read, once for each newest message. A mark that fails is tried again with the next change. */
export const useReadMark = (rooms: RoomsApi, roomId: string, newestId: string | null): void => {
  const session = useLive(rooms)
  const entry = useLiveRooms(rooms)?.get(roomId)
  const requested = useRef<string>(undefined)
  useEffect(() => {
    if (!session || !entry || (entry.hasRead && !hasNews(entry))) return
    const key = `${entry.id}|${entry.lastMessageAt ?? ''}`
    if (requested.current === key) return
    requested.current = key
    session.markRead(entry.id, newestId).catch(() => {
      if (requested.current === key) requested.current = undefined
    })
  }, [session, entry, newestId])
}

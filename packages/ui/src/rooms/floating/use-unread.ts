import type { Room } from '@pelmoria/contract'
import { useEffect, useRef } from 'react'
import type { RoomsApi } from '../client/rooms-api'
import { unreadLive, unreadRooms, useSeen } from '../state/unread'
import { useLive, useLiveRooms } from '../state/use-live'

/**
 * The ids of the unread rooms: from the read marks while live rooms are available, else from what this page has shown.
 */
export const useUnread = (rooms: RoomsApi, list: readonly Room[], onScreen: readonly string[]) => {
  const live = useLive(rooms)
  const liveRooms = useLiveRooms(rooms)
  const { seen, save } = useSeen()
  const marked = useRef(new Set<string>())

  // A room without a read mark never counts as unread, so set the first mark.
  useEffect(() => {
    for (const id of liveRooms ? unreadLive(liveRooms).neverRead : []) {
      if (marked.current.has(id)) continue
      marked.current.add(id)
      live?.markRead(id, null).catch(() => {}) // opening the room sets the mark too
    }
  }, [live, liveRooms])

  useEffect(() => {
    if (liveRooms) return
    const next = unreadRooms(list, seen).seen
    for (const { id, lastMessageAt } of list)
      if (lastMessageAt && onScreen.includes(id)) next[id] = lastMessageAt
    if (JSON.stringify(next) !== JSON.stringify(seen)) save(next)
  })

  return (liveRooms ? unreadLive(liveRooms) : unreadRooms(list, seen)).unread
}

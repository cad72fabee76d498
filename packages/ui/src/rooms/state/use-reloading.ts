import type { Room, RoomChangeKind, RoomEvents, Teammate } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { followAnswer } from '../../client/follow-answer'
import type { RoomsApi } from '../client/rooms-api'

interface Reloading<Value> {
  value: Value
  /** The error of the latest load; `value` then still holds the previous result. */
  error: string | null
  reload: () => void
  loaded: boolean
}

/** All rooms may report changes at once, for example in the morning. After this delay one load covers them all. */
const COALESCE_MS = 100

/**
 * A value from the room server. It is loaded again after each change of the given kinds in the room (null: in any
 * room).
 */
export const useReloading = <Value>(
  rooms: RoomsApi,
  roomId: string | null,
  kinds: readonly RoomChangeKind[],
  load: () => Promise<Value>,
  initial: Value,
  enabled = true,
): Reloading<Value> => {
  const [state, setState] = useState({ value: initial, error: null as string | null, loaded: false })
  const latestLoad = useEffectEvent(load)
  const isWatched = useEffectEvent((kind: RoomChangeKind) => kinds.includes(kind))
  const following = useRef<{ reload: () => void }>(undefined)

  useEffect(() => {
    if (!enabled) return
    const follower = followAnswer<Value, RoomEvents['rooms.changed']>(
      { onEvent: rooms.onChange },
      {
        ask: () => latestLoad(),
        changes: (change) =>
          isWatched(change.what) && (change.roomId === null || roomId === null || change.roomId === roomId),
        burstMs: COALESCE_MS,
      },
      ({ answer, problem = null }) =>
        setState((last) => ({ value: answer ?? last.value, error: problem, loaded: true })),
    )
    following.current = follower
    return () => {
      following.current = undefined
      follower.stop()
    }
  }, [rooms, roomId, enabled])

  const reload = useCallback(() => void following.current?.reload(), [])
  return { ...state, reload }
}

const LIST_CHANGES: RoomChangeKind[] = ['rooms', 'members', 'messages']

export const useRoomList = (rooms: RoomsApi) =>
  useReloading<Room[]>(rooms, null, LIST_CHANGES, rooms.list, [])

export const useTeammates = (rooms: RoomsApi): Teammate[] =>
  useReloading<Teammate[]>(rooms, null, LIST_CHANGES, () => rooms.teammates().catch(() => []), []).value

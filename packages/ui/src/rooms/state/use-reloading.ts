import type { Room, RoomChangeKind, Teammate } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { RoomsApi } from '../client/rooms-api'

interface Reloading<Value> {
  value: Value
  set: (value: Value) => void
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
  const runRef = useRef<() => void>(undefined)

  useEffect(() => {
    if (!enabled) return
    let lastStarted = 0
    let lastShown = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    const run = async () => {
      clearTimeout(timer)
      timer = undefined
      const number = ++lastStarted
      const result = await latestLoad().then(
        (value) => ({ value, error: null }),
        (error: Error) => ({ error: error.message }),
      )
      if (number < lastShown) return
      lastShown = number
      setState((last) => ({ ...last, ...result, loaded: true }))
    }
    runRef.current = run
    run()
    const stop = rooms.onChange((change) => {
      if (isWatched(change.what) && (change.roomId === null || roomId === null || change.roomId === roomId))
        timer ??= setTimeout(run, COALESCE_MS)
    })
    return () => {
      lastShown = Number.POSITIVE_INFINITY
      clearTimeout(timer)
      runRef.current = undefined
      stop()
    }
  }, [rooms, roomId, enabled])

  const reload = useCallback(() => runRef.current?.(), [])
  const set = useCallback((value: Value) => setState((last) => ({ ...last, value })), [])
  return { ...state, set, reload }
}

const LIST_CHANGES: RoomChangeKind[] = ['rooms', 'members', 'messages']

export const useRoomList = (rooms: RoomsApi) =>
  useReloading<Room[]>(rooms, null, LIST_CHANGES, rooms.list, [])

export const useTeammates = (rooms: RoomsApi): Teammate[] =>
  useReloading<Teammate[]>(rooms, null, LIST_CHANGES, () => rooms.teammates().catch(() => []), []).value

import type { Room, RoomChangeKind } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { withoutOverlap } from '../../client/without-overlap'
import type { RoomsApi } from '../client/rooms-api'
import { initialOf } from './labels'

interface LoungeTable {
  id: string
  name: string
  /** The first character of each member's name. */
  initials: string[]
  /** The number of pending approvals in the room. */
  aiPending: number
}

/** The team rooms for the office view. */
export interface Lounge {
  rooms: Room[]
  tables: LoungeTable[]
  aiRequests: number
}

const CHANGES: RoomChangeKind[] = ['rooms', 'members', 'approvals', 'messages']

const loadLounge = async (api: RoomsApi): Promise<Lounge | null> => {
  if (!(await api.me()).userId) return null
  const rooms = await api.list()
  const tables = await Promise.all(
    rooms.map(async ({ id, name }) => {
      const [members, messages] = await Promise.all([api.members(id), api.messages(id)])
      const pending = messages.flatMap(({ approval }) =>
        approval?.status === 'pending' ? [approval.id] : [],
      )
      return {
        id,
        name,
        initials: members.map(({ name }) => initialOf(name)),
        aiPending: new Set(pending).size,
      }
    }),
  )
  return { rooms, tables, aiRequests: tables.reduce((sum, { aiPending }) => sum + aiPending, 0) }
}

/** Null without `rooms`, until they are loaded, and if nobody is signed in or the load failed. */
export const useLounge = (rooms: RoomsApi | undefined, on = true): Lounge | null => {
  const [lounge, setLounge] = useState<Lounge | null>(null)
  useEffect(() => {
    if (!rooms || !on) return
    let stopped = false
    /** One load at a time: each requests every room, and a busy team has a message every few seconds. */
    const load = withoutOverlap(async () => {
      if (stopped) return
      const loaded = await loadLounge(rooms).catch(() => null)
      if (!stopped) setLounge(loaded)
    })
    load('') // one id for all calls, since there is only one lounge
    const stop = rooms.onChange(({ what }) => CHANGES.includes(what) && load(''))
    return () => {
      stopped = true
      stop()
      setLounge(null) // the next person to sign in may be somebody else
    }
  }, [rooms, on])
  return rooms && on ? lounge : null
}

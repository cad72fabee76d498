import {
  type OfficeRoom,
  type OfficeSeat,
  type OfficeTable,
  type OfficeView,
  SEATS_PER_TABLE,
} from '@pelmoria/contract'
import type { Lounge } from '../rooms'
import { OFFICE } from './texts'

export interface MapSeat extends OfficeSeat {
  /** The initial of a team room's member. */
  who?: string
  /** The seat of a team room's AI. */
  ai?: true
}

export interface MapTable extends OfficeTable {
  seats: MapSeat[]
}

export interface MapRoom {
  room: OfficeRoom
  lounge: boolean
  tables: MapTable[]
}

export interface SeatPick {
  id: string
  room: MapRoom
  table: MapTable
  seat: MapSeat
}

/** Shows the team rooms as one room of the office map, with a table for each. */
export const loungeRoom = (lounge: Lounge, at: number): MapRoom => {
  const idle: MapSeat = { key: null, title: null, state: 'idle', helper: null, ask: null, updatedAt: at }
  const aiSeat = (pending: number): MapSeat =>
    pending > 0
      ? { ...idle, ai: true, state: 'approval', ask: OFFICE.aiRequests(pending) }
      : { ...idle, ai: true }
  return {
    room: { id: 'lounge', person: '', machine: '', mine: false, state: 'on', lastSeen: null, tables: [] },
    lounge: true,
    tables: lounge.tables.map(({ id, name, initials, aiPending }) => ({
      id,
      name,
      seats: [...initials.slice(0, SEATS_PER_TABLE - 1).map((who) => ({ ...idle, who })), aiSeat(aiPending)],
      more: Math.max(0, initials.length + 1 - SEATS_PER_TABLE),
      hidden: false,
    })),
  }
}

/** This PC's room comes first, then the lounge, then the teammates'. */
export const roomRank = (mine: boolean, lounge: boolean): number => (mine ? 0 : lounge ? 1 : 2)

export const mapRooms = (view: OfficeView, lounge: Lounge | null): MapRoom[] => {
  const rooms: MapRoom[] = view.rooms.map((room) => ({ room, lounge: false, tables: room.tables }))
  if (lounge?.tables.length) rooms.push(loungeRoom(lounge, view.at))
  return rooms.sort((a, b) => roomRank(a.room.mine, a.lounge) - roomRank(b.room.mine, b.lounge))
}

/** An own conversation keeps its key as id when it moves. Every other seat is identified by its place. */
const seatId = ({ room }: MapRoom, table: MapTable, seat: MapSeat, index: number): string =>
  room.mine && seat.key !== null ? seat.key : `${room.id}/${table.id}/${index}`

export const seatPicksAt = (room: MapRoom, table: MapTable): SeatPick[] =>
  table.seats.map((seat, index) => ({ id: seatId(room, table, seat, index), room, table, seat }))

export const findSeat = (view: OfficeView, lounge: Lounge | null, id: string) =>
  mapRooms(view, lounge)
    .flatMap((room) => room.tables.flatMap((table) => seatPicksAt(room, table)))
    .find((pick) => pick.id === id)

/** The key of the seat's conversation if it is one of this PC, which can be opened; else null. */
export const ownKey = ({ room, seat }: SeatPick): string | null => (room.room.mine ? seat.key : null)

/** The conversations of this PC that wait for an approval, in the view's order. */
export const waitingSeats = (view: OfficeView) =>
  (view.rooms.find(({ mine }) => mine)?.tables ?? []).flatMap((table) =>
    table.seats.flatMap(({ key, ...seat }) =>
      seat.state === 'approval' && key !== null ? [{ ...seat, key, projectId: table.id }] : [],
    ),
  )

export const conversationCount = ({ tables }: OfficeRoom): number =>
  tables.reduce((sum, { seats, more }) => sum + seats.length + more, 0)

export const workingCount = (tables: readonly OfficeTable[]): number =>
  tables.flatMap(({ seats }) => seats).filter(({ state }) => state === 'working').length

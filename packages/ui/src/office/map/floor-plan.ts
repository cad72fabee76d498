// Combines the rooms of the map with their positions.
import { type MapRoom, type MapTable, type SeatPick, seatPicksAt } from '../map-rooms'
import type { ActorSeat, Spots } from './actors'
import {
  FULL,
  type Metrics,
  type PlacedRoom,
  type PlacedTable,
  type Point,
  packRooms,
  seatPoint,
  spotsOf,
} from './layout'

export interface PlannedSeat extends SeatPick {
  /** Relative to the table's centre. */
  point: Point
}

/**
 * `cx` and `cy` are relative to the room, the seats' points to this centre.
 */
export interface PlannedTable extends PlacedTable {
  table: MapTable
  seats: PlannedSeat[]
}

export interface PlannedRoom extends Omit<PlacedRoom, 'tables'> {
  room: MapRoom
  tables: PlannedTable[]
}

/**
 * Counts the seats that are drawn, without `more`, since this number sets the table's size.
 */
export const seatCounts = ({ tables }: MapRoom): number[] => tables.map(({ seats }) => seats.length)

/**
 * Goes through the places, not the tables: a room that is off gets no places, and so shows no
 * tables even if it has some.
 */
export const planTables = (room: MapRoom, places: readonly PlacedTable[], metrics: Metrics): PlannedTable[] =>
  places.map((place, t) => {
    const table = room.tables[t] as MapTable
    const seats = seatPicksAt(room, table).map((pick, index) => ({
      ...pick,
      point: seatPoint(index, table.seats.length, place.size, metrics),
    }))
    return { ...place, table, seats }
  })

/** `rooms` are in the order of `mapRooms`, which the packing preserves. */
export const floorPlan = (rooms: readonly MapRoom[], width: number) => {
  const floor = packRooms(
    rooms.map((entry) => {
      const { id, mine, state } = entry.room
      return { id, mine, lounge: entry.lounge, off: state === 'off', seatCounts: seatCounts(entry) }
    }),
    width,
  )
  // Matching by index holds because `packRooms` sorts by the same rank as `mapRooms`, and a stable
  // sort leaves a sorted list as it is.
  const planned = floor.rooms.map((place, index): PlannedRoom => {
    const room = rooms[index] as MapRoom
    return { ...place, room, tables: planTables(room, place.tables, FULL) }
  })
  // Homes are relative to the room. A lone seat in a room 240 wide has its table at 120,198 and
  // its point at 0,-60, so the feet are at 120,148.
  const actorSeats = planned.flatMap(({ id: room, tables }) =>
    tables.flatMap(({ cx, cy, seats }) =>
      seats.map(
        ({ id, seat, point }): ActorSeat => ({
          id,
          room,
          home: { x: cx + point.x, y: cy + point.y + 10 }, // the feet are below the seat's centre
          state: seat.state,
        }),
      ),
    ),
  )
  // Keyed by the room's id, by which Cast looks them up.
  const spots: Spots = new Map(
    planned.map((place) => [place.id, spotsOf({ ...place, desk: place.room.room.mine })]),
  )
  return { ...floor, rooms: planned, actorSeats, spots }
}

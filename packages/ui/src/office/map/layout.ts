// The positions of rooms, tables and seats in pixels. Rooms are relative to the floor, seats to their table, and
// everything else to its room.
import { CLOCK, COOLER, SHELF, WINDOW } from '../art/furniture'
import { DECOR_SCALE, type Sprite, widthOf } from '../art/sprite'
import { roomRank } from '../map-rooms'

export interface Point {
  x: number
  y: number
}

export interface Metrics {
  /** The side length of a seat's square. */
  seat: number
  /** The distance from a table's edge to the centres of its seats. */
  gap: number
  /** The size of a table relative to the full map. */
  factor: number
  /** The minimum width of a column of tables. */
  column: number
  /** The height of a row beyond that of its largest table. */
  rowExtra: number
  /** The minimum size of a table. */
  min: number
}

export const FULL: Metrics = { seat: 32, gap: 26, factor: 1, column: 200, rowExtra: 120, min: 0 }
export const COMPACT: Metrics = { seat: 22, gap: 18, factor: 0.7, column: 130, rowExtra: 84, min: 64 }

export interface PlacedTable {
  cx: number
  cy: number
  size: number
}

export interface PlacedRoom extends Point {
  id: string
  w: number
  h: number
  tables: PlacedTable[]
}

interface RoomToPack {
  id: string
  mine: boolean
  lounge: boolean
  off: boolean
  seatCounts: number[]
}

const COLUMN = 240
const GUTTER = 40
const MIN_HEIGHT = 200

export const tableSize = (seats: number, { factor, min } = FULL): number => {
  const diameter = seats <= 2 ? 68 : seats <= 4 ? 88 : seats <= 6 ? 108 : 128
  return Math.max(min, Math.round(diameter * factor))
}

/** Relative to the table's centre. The first seat is at the top, the others follow clockwise. */
export const seatPoint = (index: number, seats: number, size: number, { gap } = FULL): Point => {
  const angle = 2 * Math.PI * (index / seats - 0.25)
  const orbit = size / 2 + gap
  return { x: Math.round(orbit * Math.cos(angle)), y: Math.round(orbit * Math.sin(angle)) }
}

export const packTables = (counts: readonly number[], roomWidth: number, metrics = FULL, top = 104) => {
  const columns = Math.max(1, Math.floor(roomWidth / metrics.column))
  const tables: PlacedTable[] = []
  let y = top
  for (let first = 0; first < counts.length; first += columns) {
    const sizes = counts.slice(first, first + columns).map((count) => tableSize(count, metrics))
    const height = Math.max(...sizes) + metrics.rowExtra
    const cy = Math.round(y + height / 2)
    tables.push(...sizes.map((size, c) => ({ cx: Math.round((roomWidth / columns) * (c + 0.5)), cy, size })))
    y += height
  }
  return { tables, height: y }
}

/** Arranges the rooms in rows. A room whose PC is offline (`off`) has no tables. */
export const packRooms = (rooms: readonly RoomToPack[], width: number) => {
  const columns = Math.max(1, Math.floor((width + GUTTER) / (COLUMN + GUTTER)))
  const ordered = rooms.toSorted((a, b) => roomRank(a.mine, a.lounge) - roomRank(b.mine, b.lounge))
  const rows: Omit<PlacedRoom, 'y'>[][] = []
  let column = columns
  for (const { id, mine, off, seatCounts } of ordered) {
    const span = Math.min(mine ? 2 : 1, columns)
    if (column + span > columns) {
      rows.push([])
      column = 0
    }
    const w = span * (COLUMN + GUTTER) - GUTTER
    const { tables, height } = packTables(off ? [] : seatCounts, w)
    // The person's own room has extra space for the button that opens the assistant.
    const h = Math.max(MIN_HEIGHT, height + (mine ? 72 : 32))
    rows.at(-1)?.push({ id, x: column * (COLUMN + GUTTER), w, h, tables })
    column += span
  }

  const placed: PlacedRoom[] = []
  let y = 0
  for (const row of rows) {
    const h = Math.max(...row.map((room) => room.h))
    placed.push(...row.map((room) => ({ ...room, y, h })))
    y += h + GUTTER
  }
  return {
    rooms: placed,
    width: Math.max(0, ...placed.map(({ x, w }) => x + w)),
    height: Math.max(0, y - GUTTER),
  }
}

/** One room without its wall, with space below the tables for the button that opens the assistant. */
export const packCompact = (counts: readonly number[], width: number) => {
  const w = Math.min(480, Math.max(200, width))
  const { tables, height } = packTables(counts, w, COMPACT, 16)
  return { w, h: Math.max(MIN_HEIGHT, height + 44), tables }
}

export interface Decor {
  sprite: Sprite
  x: number
  /** Characters walk to it. */
  spot?: boolean
}

const decorWidth = ({ sprite }: Decor) => widthOf(sprite) * DECOR_SCALE

export const wallDecor = (w: number): Decor[] =>
  [
    { sprite: WINDOW, x: 12 },
    { sprite: SHELF, x: 72, spot: true },
    w >= 420 && { sprite: SHELF, x: 118, spot: true },
    w >= 360 && { sprite: CLOCK, x: Math.round(w / 2 - 12) },
    w >= 300 && { sprite: COOLER, x: w - 100, spot: true },
    { sprite: WINDOW, x: w - 60 },
  ]
    .filter((item) => item !== false)
    .filter((item) => item.x >= 0 && item.x + decorWidth(item) <= w)

type Space = Pick<PlacedRoom, 'w' | 'h' | 'tables'> & { desk: boolean; max?: number }

/** Evenly spread points of the floor, away from the tables and the desk. */
export const wanderSpots = ({ w, h, tables, desk, max = 8 }: Space): Point[] => {
  const free: Point[] = []
  for (let y = 132; y <= h - 20; y += 40) {
    for (let x = 28; x <= w - 28; x += 40) {
      const atTable = tables.some(({ cx, cy, size }) => Math.hypot(x - cx, y - cy) < size / 2 + 62)
      const atDesk = desk && x < 200 && y > h - 76
      if (!atTable && !atDesk) free.push({ x, y })
    }
  }
  if (free.length <= max) return free
  return Array.from({ length: max }, (_, i) => free[Math.floor((i * free.length) / max)] as Point)
}

/** The points that a room's characters walk to: in front of the furniture at the wall, and on the free floor. */
export const spotsOf = (space: Space): Point[] => [
  ...wallDecor(space.w)
    .filter(({ spot }) => spot)
    .map((item) => ({ x: item.x + decorWidth(item) / 2, y: 118 })),
  ...wanderSpots(space),
]

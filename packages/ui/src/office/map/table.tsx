/*
 * Draws one table with its laptops, name, seats and a chip for the seats that do not fit. All
 * positions are absolute within the room: a seat's point is an offset from the table's centre.
 * Each seat is a button holding the chair, while its character is a separate layer registered with
 * the shared `cast` under the seat's id, so it can be animated apart from the button. Pressing a
 * seat selects it first and opens it the second time.
 */
import type { SeatState } from '@pelmoria/contract'
import { memo, useCallback } from 'react'
import { classes } from '../../kit'
import { Character } from '../art/character'
import { chairSprite, LAPTOP, tableSprite } from '../art/furniture'
import { Pixel } from '../art/pixel'
import { SCALE } from '../art/sprite'
import { type Filter, helperName, matches, STATE_STYLE, seatLabel } from '../labels'
import type { MapRoom, MapTable, SeatPick } from '../map-rooms'
import { OFFICE } from '../texts'
import type { Cast } from './cast'
import type { PlannedSeat, PlannedTable } from './floor-plan'
import { squareAt } from './floor-style'
import { FULL, type PlacedTable, type Point } from './layout'

/**
 * Handed down unchanged from the map through the room. `Table` keeps `onMore` for its chip and
 * gives the rest to its seats.
 */
export interface TableControls {
  filter: Filter
  /** The id of the picked seat. */
  selected?: string
  onSelect: (pick: SeatPick) => void
  /** Called when the selected seat is pressed again. */
  onOpen: (pick: SeatPick) => void
  /**
   * Called only from a table in the viewer's own room. Elsewhere the chip is plain text and cannot
   * be pressed.
   */
  onMore: (table: MapTable) => void
}

type Props = TableControls & { room: MapRoom; place: PlannedTable; cast: Cast }

const CHIP = 'absolute flex h-5 items-center rounded-full border bg-background px-2 text-xs whitespace-nowrap'

/**
 * The order of the children is the painting order: the laptops lie on the table top, and the name
 * comes after them so that it stays readable. The name's layer ignores the pointer, because its
 * square is 20 pixels larger than the table and could cover something that has to be pressed.
 */
export const Table = ({ room, place, onMore, ...controls }: Props) => {
  const { table, seats, cx, cy, size } = place
  // Below the table's lower edge. With `cy` 200 and `size` 80 the top is 262 plus `FULL.gap`. The
  // left edge is a fixed 30 pixels from the centre, whatever the width of the text.
  const chipPlace = { left: cx - 30, top: cy + size / 2 + FULL.gap + 22 }
  return (
    <div data-table>
      <div className="absolute" style={squareAt(cx, cy, size)}>
        <TableTop size={size} lounge={room.lounge} />
      </div>
      {seats.map(
        ({ id, seat, point }) => seat.state === 'working' && <Laptop key={id} table={place} point={point} />,
      )}
      <div
        className="pointer-events-none absolute flex items-center justify-center"
        style={squareAt(cx, cy, size + 20)}
      >
        <span className="truncate rounded-lg border bg-background px-1.5 text-xs leading-4.5 font-medium">
          {table.name}
        </span>
      </div>
      {seats.map((pick) => (
        <Seat key={pick.id} pick={pick} table={place} {...controls} />
      ))}
      {table.more > 0 &&
        (room.room.mine ? (
          <button
            type="button"
            onClick={() => onMore(table)}
            className={classes(CHIP, 'transition-colors hover:bg-muted')}
            style={chipPlace}
          >
            {OFFICE.more(table.more)}
          </button>
        ) : (
          <span className={classes(CHIP, 'text-muted-foreground')} style={chipPlace}>
            {OFFICE.more(table.more)}
          </span>
        ))}
    </div>
  )
}

/**
 * Takes only a number and a boolean, so the memo holds when the room renders again for a new time
 * or selection.
 */
const TableTop = memo(({ size, lounge }: { size: number; lounge: boolean }) => (
  <Pixel sprite={tableSprite(size, lounge)} scale={SCALE} />
))

const Chair = memo(({ state }: { state: SeatState }) => <Pixel sprite={chairSprite(state)} scale={SCALE} />)

/** Drawn just inside the table's edge, towards the seat. */
const Laptop = ({ table: { cx, cy, size }, point: { x, y } }: { table: PlacedTable; point: Point }) => {
  // Shrinks the seat's offset to end 12 pixels inside the edge. For size 80 and a seat at (0,
  // -60), the factor is 28 / 60 and the laptop's anchor lies 28 pixels above the centre.
  // Subtracting 9 and 6 then turns the anchor into a left top corner. The `|| 1` prevents a
  // division by zero for a seat at the centre itself.
  const reach = (size / 2 - 12) / (Math.hypot(x, y) || 1)
  return (
    <div
      className="absolute"
      style={{ left: Math.round(cx + x * reach - 9), top: Math.round(cy + y * reach - 6) }}
    >
      <Pixel sprite={LAPTOP} scale={SCALE} />
    </div>
  )
}

type SeatProps = Omit<TableControls, 'onMore'> & { pick: PlannedSeat; table: PlacedTable; cast: Cast }

const Seat = ({ pick, table, cast, filter, selected, onSelect, onOpen }: SeatProps) => {
  const { id, room, seat, point } = pick
  const { state, who } = seat
  const [x, y] = [table.cx + point.x, table.cy + point.y]
  // The corner of the seat's square, from which the helper's tag and the bubble are offset.
  const [left, top] = [x - FULL.seat / 2, y - FULL.seat / 2]
  const picked = id === selected
  // Fades a seat that the filter does not match, but its button still works.
  const dimmed = !matches(filter, seat) && 'opacity-25'
  // An approval or an error shows its `ask` without being selected, and no bubble if that is
  // empty; the title does not step in. In other states the title appears only for the selected
  // seat in the viewer's own room.
  const bubble = state === 'approval' || state === 'error' ? seat.ask : picked && room.room.mine && seat.title
  // React detaches and reattaches a ref callback whose identity changes. Keeping it stable for the
  // same cast and id keeps the character registered across renders.
  const register = useCallback((element: HTMLDivElement) => cast.register(id, element), [cast, id])
  // The character lies outside the button and lets the pointer through, so presses reach the seat
  // beneath it. It is hidden from screen readers because the button's label already describes the
  // seat. Its seed comes from `who` if there is one, so the same person has the same seed at every
  // seat.
  return (
    <>
      <button
        type="button"
        data-seat
        aria-label={seatLabel(seat)}
        aria-pressed={picked}
        onClick={() => (picked ? onOpen(pick) : onSelect(pick))}
        className={classes(
          'absolute grid place-items-center rounded-lg outline-offset-2 transition-[opacity,background-color] hover:bg-white/40',
          'aria-pressed:bg-accent/60 aria-pressed:outline-2 aria-pressed:outline-accent-text',
          dimmed,
        )}
        style={squareAt(x, y, FULL.seat)}
      >
        <Chair state={state} />
      </button>
      <div
        ref={register}
        aria-hidden="true"
        data-state={state}
        className={classes('pointer-events-none absolute top-0 left-0 z-10 transition-opacity', dimmed)}
      >
        <Character seed={who === undefined ? id : `who:${who}`} state={state} tag={who} />
      </div>
      {seat.helper && (
        <span
          className="pointer-events-none absolute z-20 flex h-4.5 items-center rounded-full bg-foreground px-1.5 text-xs font-medium text-background"
          style={{ left: left + 24, top: top - 26 }}
        >
          {helperName(seat.helper)}
        </span>
      )}
      {bubble && (
        <span
          className={classes(
            'pointer-events-none absolute z-20 max-w-42 truncate rounded-lg border bg-background px-2 py-0.5 text-xs font-medium shadow-float transition-opacity',
            STATE_STYLE[state].bubble,
            dimmed,
          )}
          style={{ left: left - 40, top: top - 44 }}
        >
          {bubble}
        </span>
      )}
    </>
  )
}

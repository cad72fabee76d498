/*
 * Draws a single room as a small floor: round tables, plain square buttons for the seats and a
 * button for the desk. The measured width goes through packCompact, planTables turns the resulting
 * places into seats with ids and points, and squareAt centres each shape on its point. The
 * component keeps no selection of its own: `current` comes in from the parent, and clicks go out
 * through the callbacks.
 */
import type { OfficeRoom } from '@pelmoria/contract'
import { classes, tooltip } from '../../kit'
import { STATE_STYLE, seatLabel } from '../labels'
import type { SeatPick } from '../map-rooms'
import { OFFICE } from '../texts'
import { planTables, seatCounts } from './floor-plan'
import { floorStyle, squareAt } from './floor-style'
import { COMPACT, packCompact } from './layout'
import { moveBetweenSeats } from './seat-keys'
import { useWidth } from './use-width'

type Props = {
  room: OfficeRoom
  /** The place that the person has open: a conversation's key, or "desk". */
  current: string | null
  /**
   * Called for a click on any seat, also one without a conversation or in a teammate's room.
   * `ownKey` tells which picks can be opened.
   */
  onOpen: (pick: SeatPick) => void
  onMore: () => void
  onDesk: () => void
}

/**
 * The outline depends on aria-current itself, so what is seen and what is announced cannot differ.
 */
const HERE = 'aria-[current=page]:outline-2 aria-[current=page]:outline-foreground'
const PILL =
  'absolute flex items-center rounded-full border bg-background text-xs transition-colors hover:bg-muted'

/** Lets a line break after "-", "_" and ".". */
const breakable = (name: string) => name.replace(/[-_.]/g, '$&\u200b')

/** A small map of one room, with plain squares for the seats. */
export const CompactMap = ({ room, current, onOpen, onMore, onDesk }: Props) => {
  const { box, width } = useWidth()
  // The wrapper gives the seats the same ids as on the full map, because both go through
  // `seatPicksAt`.
  const entry = { room, lounge: false, tables: room.tables }
  // `w` stays between 200 and 480 whatever the measured width. `h` is at least 44 more than the
  // end of the last row, so the desk button at h - 38 starts 6 pixels or more below it.
  const { w, h, tables } = packCompact(seatCounts(entry), width)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the seats' buttons
    <div ref={box} onKeyDown={moveBetweenSeats}>
      <div
        className="relative rounded-xl inset-ring inset-ring-border"
        style={{ ...floorStyle, width: w, height: h }}
      >
        {planTables(entry, tables, COMPACT).map(({ table, seats, cx, cy, size }) => (
          <div key={table.id} data-table>
            <div
              {...tooltip(table.name)}
              className="absolute flex items-center justify-center rounded-full border bg-selected p-1"
              style={squareAt(cx, cy, size)}
            >
              <span className="line-clamp-2 text-center text-xs font-medium">{breakable(table.name)}</span>
            </div>
            {seats.map((pick) => {
              const { id, seat, point } = pick
              const { ring, fill } = STATE_STYLE[seat.state]
              // The null check matters when nothing is open: without it, a `current` of null would
              // mark each seat that has no key.
              return (
                <button
                  key={id}
                  type="button"
                  data-seat
                  aria-label={seatLabel(seat)}
                  {...tooltip(seatLabel(seat))}
                  aria-current={seat.key !== null && seat.key === current ? 'page' : undefined}
                  onClick={() => onOpen(pick)}
                  className={classes('absolute rounded-lg border-2 outline-offset-2', ring, fill, HERE)}
                  style={squareAt(cx + point.x, cy + point.y, COMPACT.seat)}
                />
              )
            })}
            {table.more > 0 && (
              <button
                type="button"
                onClick={onMore}
                className={classes(PILL, 'h-4 px-1.5')}
                style={{ left: cx - 14, top: cy + size / 2 + COMPACT.gap + 14 }}
              >
                +{table.more}
              </button>
            )}
          </div>
        ))}
        <button
          type="button"
          aria-current={current === 'desk' ? 'page' : undefined}
          onClick={onDesk}
          className={classes(PILL, HERE, 'left-2 h-7.5 gap-1.5 pr-2.5 pl-1 font-medium -outline-offset-2')}
          style={{ top: h - 38 }}
        >
          <span className="grid size-5 place-items-center rounded-full bg-primary text-primary-foreground">
            {OFFICE.me}
          </span>
          {OFFICE.desk}
        </button>
      </div>
    </div>
  )
}

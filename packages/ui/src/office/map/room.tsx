/*
 * Draws one room of the office map inside the pixel rectangle that the floor plan has worked out
 * for it. The room's state and owner decide what appears: a room that is off fades, loses its
 * plants and gets a notice, while the viewer's own room gets a desk button. Filter, selection and
 * seat callbacks pass through to the tables unread. The floor and wall are memoised on plain
 * values, so a new `now` repaints the header but not the tiles.
 */
import { memo } from 'react'
import { Badge, classes } from '../../kit'
import {
  FLOOR_LOUNGE,
  FLOOR_OFF,
  FLOOR_OFFICE,
  PLANT,
  ROOM_BORDER,
  SOFA,
  WALL,
  WINDOW,
} from '../art/furniture'
import { Pixel, PixelTiles } from '../art/pixel'
import { DECOR_SCALE, SCALE } from '../art/sprite'
import { mapRoomName, roomBadge } from '../labels'
import type { MapRoom } from '../map-rooms'
import { RoomDot } from '../parts'
import { OFFICE } from '../texts'
import type { Cast } from './cast'
import type { PlannedRoom } from './floor-plan'
import { type Decor, wallDecor } from './layout'
import { Table, type TableControls } from './table'

type HeaderProps = { room: MapRoom; now: number; aiRequests: number }
/**
 * `room` is left out because it arrives inside `place`, next to the position and tables planned
 * for it.
 */
type Props = TableControls &
  Omit<HeaderProps, 'room'> & { place: PlannedRoom; cast: Cast; onDesk: () => void }

/** At this opacity the grey text would be too faint to read, so it gets the normal text colour. */
const FADED = 'opacity-75 [--color-muted-foreground:var(--color-foreground)]'

/**
 * What remains in `controls` is the table callbacks, the filter, the selection and `cast`, all
 * handed on to every table.
 */
export const Room = ({
  place: { room, x, y, w, h, tables },
  now,
  aiRequests,
  onDesk,
  ...controls
}: Props) => {
  // The outer `room` is the map's entry, which also carries the lounge flag. The inner one is the
  // office room with its state and owner.
  const { mine, state } = room.room
  // A room that is still connecting does not count as off, so it keeps its full colours and its
  // plants.
  const off = state === 'off'
  return (
    <section
      aria-label={mapRoomName(room)}
      className={classes('absolute rounded-xl outline-2', off && FADED)}
      style={{ left: x, top: y, width: w, height: h, outlineColor: ROOM_BORDER }}
    >
      <Header room={room} now={now} aiRequests={aiRequests} />
      <Backdrop w={w} lounge={room.lounge} off={off} />
      {!off && <Pixel sprite={PLANT} scale={DECOR_SCALE} className="absolute right-2 bottom-2" />}
      {!off && !mine && <Pixel sprite={PLANT} scale={DECOR_SCALE} className="absolute bottom-2 left-2" />}
      {off && (
        <p className="absolute inset-x-6 top-30 rounded-lg bg-background px-3 py-2 text-center text-xs">
          {OFFICE.offLine}
        </p>
      )}
      {tables.map((table) => (
        <Table key={table.table.id} room={room} place={table} {...controls} />
      ))}
      {mine && (
        <button
          type="button"
          onClick={onDesk}
          className="absolute bottom-4 left-4 z-20 flex items-center gap-2 rounded-xl border bg-background py-1.5 pr-3 pl-2 text-left text-xs transition-colors hover:bg-muted"
        >
          <span className="grid size-7 place-items-center rounded-full bg-primary font-semibold text-primary-foreground">
            {OFFICE.me}
          </span>
          <span>
            <span className="block font-semibold">{OFFICE.desk}</span>
            <span className="block text-muted-foreground">{OFFICE.deskSub}</span>
          </span>
        </button>
      )}
    </section>
  )
}

/**
 * `aiRequests` reaches every room but is read only for the lounge, where a count of 0 leaves the
 * badge out. Other rooms always have a badge, in the quiet tone unless the state is 'on'.
 */
const Header = ({ room: entry, now, aiRequests }: HeaderProps) => {
  const { room, lounge } = entry
  return (
    <header className="absolute inset-x-0 top-0 z-30 flex h-10 items-center gap-1.5 rounded-t-xl bg-background pr-2 pl-3">
      <RoomDot state={room.state} />
      <h2 className="truncate text-sm font-semibold">{mapRoomName(entry)}</h2>
      {/* Takes the remaining width. Words that do not fit wrap to a hidden second line. */}
      <span className="flex h-4 min-w-0 flex-1 flex-wrap overflow-hidden text-xs whitespace-nowrap text-muted-foreground before:h-4">
        <span>{lounge ? OFFICE.loungeSub : room.mine ? OFFICE.me : room.person}</span>
      </span>
      {lounge ? (
        aiRequests > 0 && <Badge tone="waiting">{OFFICE.aiRequests(aiRequests)}</Badge>
      ) : (
        <Badge tone={room.state === 'on' ? 'done' : 'quiet'}>{roomBadge(room, now)}</Badge>
      )}
    </header>
  )
}

/**
 * Left edges in pixels, measured from the room's left side. At a width of 400 they are 16, 164 and
 * 336. `Backdrop` also uses each `x` as the React key, so the values within one room have to
 * differ.
 */
const loungeDecor = (w: number): Decor[] => [
  { sprite: WINDOW, x: 16 },
  { sprite: SOFA, x: w / 2 - 36 },
  { sprite: WINDOW, x: w - 64 },
]

/** The floor and the wall, dimmed in the dark theme. */
const Backdrop = memo(({ w, lounge, off }: { w: number; lounge: boolean; off: boolean }) => (
  <div className="absolute inset-x-0 top-10 bottom-0 overflow-hidden rounded-b-xl dark:brightness-62 dark:saturate-85">
    <PixelTiles sprite={off ? FLOOR_OFF : lounge ? FLOOR_LOUNGE : FLOOR_OFFICE} scale={SCALE} />
    <div className="absolute inset-x-0 top-0 h-12 border-b-4" style={WALL}>
      {(lounge ? loungeDecor(w) : wallDecor(w)).map(({ sprite, x }) => (
        <div key={x} className="absolute bottom-0" style={{ left: x }}>
          <Pixel sprite={sprite} scale={DECOR_SCALE} />
        </div>
      ))}
    </div>
  </div>
))

/*
 * Shows the office without positions: waiting approvals on top, then one entry per room, then a
 * note if there is no team. A room that is off shrinks to a single line, and any other becomes a
 * card with a row per table. What a row does depends on the owner: the viewer's own row opens a
 * conversation, a teammate's offers a message. The component holds no state and acts only through
 * `actions`.
 */
import type { OfficeRoom, OfficeTable, OfficeView } from '@pelmoria/contract'
import { Button, classes, ScrollArea } from '../../kit'
import { roomBadge, roomName, STATE_STYLE, seatLabel } from '../labels'
import { conversationCount, waitingSeats, workingCount } from '../map-rooms'
import { RoomLine, WaitingButton } from '../parts'
import { OFFICE, STATE_LABEL } from '../texts'
import type { OfficeActions } from './office-actions'

type ListProps = { view: OfficeView; now: number; actions: OfficeActions }

/** The office as a list, for when there is no room for the map. */
export const OfficeList = ({ view, now, actions }: ListProps) => (
  <ScrollArea label={OFFICE.title} className="min-h-0 flex-1">
    <div className="flex flex-col gap-3 px-4 pb-4">
      {waitingSeats(view).map(({ key, projectId, title, ask }) => (
        <WaitingButton
          key={key}
          heading={`${STATE_LABEL.approval} · ${title}`}
          line={ask}
          onOpen={() => actions.onOpenSession(key, projectId)}
        />
      ))}
      {view.rooms.map((room) => (
        <RoomCard key={room.id} room={room} now={now} actions={actions} />
      ))}
      {view.team === null && <p className="px-3 text-sm text-muted-foreground">{OFFICE.noNetwork}</p>}
    </div>
  </ScrollArea>
)

type CardProps = { room: OfficeRoom; actions: OfficeActions }

const RoomCard = ({ room, now, actions }: CardProps & { now: number }) => {
  const { state, mine, tables } = room
  const name = roomName(room)
  if (state === 'off') {
    return (
      <RoomLine state={state} name={name} className="px-3.25">
        {roomBadge(room, now)}
      </RoomLine>
    )
  }
  // Used only for rooms of others. The viewer's own room shows its number of conversations in this
  // place.
  const theirs = state === 'connecting' ? OFFICE.roomConnecting : OFFICE.statusOnly
  return (
    <section aria-label={name} className="divide-y overflow-hidden rounded-xl border">
      <RoomLine state={state} name={name} className="box-content px-3 py-1 font-semibold">
        {mine ? OFFICE.conversations(conversationCount(room)) : theirs}
      </RoomLine>
      {tables.map((table) => (
        <TableRow key={table.id} room={room} table={table} actions={actions} />
      ))}
    </section>
  )
}

const ROW = 'flex w-full items-center gap-3 p-3 text-left'

/**
 * A teammate's row is not pressable as a whole; only its button acts, starting a message to that
 * person. An own row becomes one large button if it has a conversation to open.
 */
const TableRow = ({ room: { mine, person }, table, actions }: CardProps & { table: OfficeTable }) => {
  if (!mine) {
    return (
      <div className={ROW}>
        <TableBody table={table} />
        <Button size="sm" aria-label={OFFICE.messageTo(person)} onClick={() => actions.onMessage(person)}>
          {OFFICE.message}
        </Button>
      </div>
    )
  }
  // The first seat with a key wins, in seat order: keys null, 'a', 'b' give 'a'. The row's text
  // may describe a different seat, since `summary` looks at the whole table.
  const key = table.seats.find((seat) => seat.key !== null)?.key
  // `summary` returns nothing for a table without working, failed or waiting seats. The empty
  // object then leaves both values undefined, and the row ends in an empty span.
  const { text, tone } = summary(table) ?? {}
  const content = (
    <>
      <TableBody table={table} />
      <span className={classes('shrink-0 text-xs font-medium', tone)}>{text}</span>
    </>
  )
  // No seat has a conversation that could be opened, so the same content appears without a button.
  if (!key) return <div className={ROW}>{content}</div>
  return (
    <button
      type="button"
      onClick={() => actions.onOpenSession(key, table.id)}
      className={classes(ROW, '-outline-offset-2 transition-colors hover:bg-muted')}
    >
      {content}
    </button>
  )
}

/** The state of a table in one text. Working seats go before failed ones, and these before waiting ones. */
const summary = (table: OfficeTable) => {
  // `workingCount` takes a list of tables, hence the array around this one.
  const working = workingCount([table])
  const states = table.seats.map(({ state }) => state)
  // The first match ends the search. Seats in the states idle, approval and error therefore read
  // as an error, and one working seat would hide both.
  if (working > 0) return { text: OFFICE.working(working), tone: 'text-info' }
  if (states.includes('error')) return { text: OFFICE.error, tone: 'text-danger' }
  if (states.includes('approval')) return { text: STATE_LABEL.approval, tone: 'text-warning' }
}

/**
 * Built from spans only, because it also appears inside a button, where block elements such as
 * `div` are not valid HTML.
 */
const TableBody = ({ table }: { table: OfficeTable }) => (
  <>
    <span className="size-8 shrink-0 rounded-full border-2 bg-muted" />
    <span className="flex min-w-0 flex-1 flex-col gap-1">
      <span className="truncate text-sm font-medium">{table.name}</span>
      <Seats table={table} />
    </span>
  </>
)

/**
 * One coloured square per seat, with a label because colour alone says nothing to a screen reader.
 * Seats without a key fall back to their index as React key. `more` counts the seats that have no
 * square and is left out at 0.
 */
const Seats = ({ table: { seats, more } }: { table: OfficeTable }) => (
  <span className="flex flex-wrap items-center gap-1 text-xs text-muted-foreground">
    {seats.map((seat, index) => (
      <span
        key={seat.key ?? index}
        role="img"
        aria-label={seatLabel(seat)}
        className={classes(
          'size-3.5 rounded-[4px] border-2',
          STATE_STYLE[seat.state].ring,
          STATE_STYLE[seat.state].fill,
        )}
      />
    ))}
    {more > 0 && `+${more}`}
  </span>
)

/*
 * Condenses the office view into a column that fits beside a chat. Everything is derived again on
 * each render from the view, the lounge and the current chat, and no state is kept here. Presses
 * go out through the callbacks in `office`, which open a session, the desk or the whole office.
 */
import type { OfficeRoom } from '@pelmoria/contract'
import { Button } from '../kit'
import type { RailProps } from '../rail'
import { useLounge } from '../rooms'
import { roomName } from './labels'
import { CompactMap } from './map/compact-map'
import { conversationCount, waitingSeats, workingCount } from './map-rooms'
import { RoomLine, WaitingButton } from './parts'
import { OFFICE } from './texts'
import { useOfficeView } from './use-office-view'

/**
 * The office beside a conversation: this PC's room, the approval that has waited longest in another conversation, and a
 * line for each other room.
 */
export const OfficeTab = ({ client, chat, project, office }: RailProps) => {
  const view = useOfficeView(client)
  const lounge = useLounge(office?.rooms)
  // The hooks above have to run before this return, since React needs the same hooks on every
  // render. That is why `office` is still optional where the lounge is read.
  if (!view || !office) return null

  const { key } = chat.state
  // A chat without a project is the one at the desk, so the small map marks the desk instead of a
  // seat.
  const atZun = project === undefined
  const own = view.rooms.find(({ mine }) => mine)
  const teamRooms = view.rooms.filter(({ mine }) => !mine)
  // The smallest `updatedAt` comes first: of 300 and 100, the seat with 100 is taken. The current
  // conversation is removed beforehand, as its approval is already in front of the user. With
  // nothing left, `waiting` is undefined and the button is absent. Sorting happens in place, but
  // on the new array that `filter` made.
  const [waiting] = waitingSeats(view)
    .filter((seat) => seat.key !== key)
    .sort((a, b) => a.updatedAt - b.updatedAt)
  // Called twice, with the lounge's line in between, so rooms that are off end up last. Connecting
  // rooms belong to the first group.
  const teamRows = (off: boolean) =>
    teamRooms
      .filter(({ state }) => (state === 'off') === off)
      .map((room) => <TeamRow key={room.id} room={room} />)

  return (
    <div className="flex flex-col gap-4">
      {own && (
        <div className="flex flex-col gap-1">
          <RoomLine state={own.state} name={roomName(own)} className="font-medium">
            {OFFICE.conversations(conversationCount(own))}
          </RoomLine>
          <CompactMap
            room={own}
            current={atZun ? 'desk' : key}
            onOpen={({ seat, table }) => seat.key !== null && office.onOpenSession(seat.key, table.id)}
            onMore={office.onOpenOffice}
            onDesk={office.onOpenZun}
          />
          <p className="mt-1 text-xs text-muted-foreground">
            {atZun ? OFFICE.railHereDesk : OFFICE.railHere}
          </p>
        </div>
      )}
      {waiting && (
        <WaitingButton
          heading={OFFICE.railNextApproval}
          line={waiting.ask ? `${waiting.title} · ${waiting.ask}` : waiting.title}
          onOpen={() => office.onOpenSession(waiting.key, waiting.projectId)}
        />
      )}
      {(teamRooms.length > 0 || lounge) && (
        <div>
          <h3 className="text-xs font-medium text-muted-foreground">{OFFICE.railTeam}</h3>
          {teamRows(false)}
          {lounge && (
            <RoomLine state="on" name={OFFICE.lounge}>
              {lounge.aiRequests > 0 && (
                <span className="text-warning">{OFFICE.aiRequests(lounge.aiRequests)}</span>
              )}
            </RoomLine>
          )}
          {teamRows(true)}
        </div>
      )}
      <Button onClick={office.onOpenOffice}>{OFFICE.railAll}</Button>
    </div>
  )
}

/**
 * With no working seats the line ends after the name, because `false` renders nothing.
 */
const TeamRow = ({ room }: { room: OfficeRoom }) => {
  const working = workingCount(room.tables)
  return (
    <RoomLine state={room.state} name={roomName(room)}>
      {room.state === 'off'
        ? OFFICE.off
        : working > 0 && <span className="text-info">{OFFICE.working(working)}</span>}
    </RoomLine>
  )
}

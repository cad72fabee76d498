/*
 * Shows the title and state of a room above its messages, with buttons to invite, to leave and to
 * open the side column. It keeps no state: the screen passes in the callbacks and whether the
 * column is open.
 */
import type { Room, RoomMember } from '@pelmoria/contract'
import type { MouseEventHandler } from 'react'
import { Button, IconButton, InfoIcon } from '../../kit'
import { RoomMark } from '../marks'
import { roomLine, roomTitle } from '../state/labels'
import { ROOM } from '../texts'

type Props = {
  room: Room
  me: string | null
  members: readonly RoomMember[]
  online: ReadonlySet<string> | null
  /** Undefined if nobody can be invited to the room. */
  onInvite?: MouseEventHandler
  onLeave: () => void
  /** Opens and closes the side column, which is hidden at first in a narrow window. */
  info: { open: boolean; toggle: () => void }
}

export const RoomHeader = ({ room, me, members, online, onInvite, onLeave, info }: Props) => {
  // Counts the viewer too. While `online` is null the count is 0, and the text about it is left
  // out.
  const present = members.filter(({ userId }) => online?.has(userId)).length
  // An empty list gives 0, and the room's own number is used instead: with no members in the list
  // and `room.members` at 7, the line is made with 7.
  const line = roomLine({ ...room, members: members.length || room.members })
  // In a room with a repo, a member marked `auto` sees a text in place of the button to leave.
  // Others in the same room keep the button.
  const isOrganisationMember = room.repo && members.some(({ userId, auto }) => auto && userId === me)
  return (
    <header className="flex min-h-14 shrink-0 flex-wrap items-center gap-x-2.5 gap-y-1 border-b px-4 py-2">
      <RoomMark room={room} online={room.dm ? online?.has(room.dm.userId) : false} />
      <div className="min-w-20 flex-1">
        <h1 className="truncate text-lg leading-5 font-semibold">{roomTitle(room)}</h1>
        <p className="truncate text-xs text-muted-foreground">
          {line}
          {!room.repo && !room.dm && present > 0 && ` · ${ROOM.onlineCount(present)}`}
        </p>
      </div>
      <div className="flex items-center gap-1">
        {onInvite && <Button onClick={onInvite}>{ROOM.invite}</Button>}
        {isOrganisationMember ? (
          <p className="text-xs text-muted-foreground">{ROOM.orgStays}</p>
        ) : (
          <Button variant="ghost" onClick={onLeave}>
            {ROOM.leave}
          </Button>
        )}
        <IconButton label={ROOM.info} aria-expanded={info.open} onClick={info.toggle} className="@2xl:hidden">
          <InfoIcon size={16} />
        </IconButton>
      </div>
    </header>
  )
}

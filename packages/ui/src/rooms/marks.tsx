import type { Room } from '@pelmoria/contract'
import { BranchIcon, classes, UsersIcon } from '../kit'
import { initialOf, roomTitle } from './state/labels'

type AvatarProps = { name: string; ai?: boolean; online?: boolean }

export const Avatar = ({ name, ai = false, online = false }: AvatarProps) => (
  <span
    aria-hidden="true"
    className={classes(
      'relative grid size-8 shrink-0 place-items-center rounded-full font-semibold',
      ai ? 'bg-primary text-xs text-primary-foreground' : 'bg-foreground/8 text-sm',
    )}
  >
    {ai ? 'AI' : initialOf(name)}
    {online && (
      <span className="absolute -right-px -bottom-px size-2.5 rounded-full bg-success ring-2 ring-background" />
    )}
  </span>
)

const RoomTile = ({ room }: { room: Room }) => {
  const Icon = room.repo ? BranchIcon : UsersIcon
  return (
    <span className="grid size-8 shrink-0 place-items-center rounded-lg bg-foreground/8 text-muted-foreground">
      <Icon size={16} />
    </span>
  )
}

/** The other person's avatar for a one-to-one room, else the room's tile. */
export const RoomMark = ({ room, online }: { room: Room; online?: boolean }) =>
  room.dm ? <Avatar name={roomTitle(room)} online={online} /> : <RoomTile room={room} />

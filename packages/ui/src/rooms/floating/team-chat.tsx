import type { DesktopShell, EngineClient, Room, Teammate } from '@pelmoria/contract'
import { type ReactNode, useEffect, useState } from 'react'
import { ScreenGuard } from '../../app/screen-guard'
import { ArrowLeftIcon, IconButton, InfoIcon, lazyComponent, MaximizeIcon, XIcon } from '../../kit'
import type { RoomsApi } from '../client/rooms-api'
import { ListHeading, ListHint, RoomRow } from '../list/room-row'
import { RoomRows } from '../list/room-rows'
import { Avatar, RoomMark } from '../marks'
import { roomTitle, whenText } from '../state/labels'
import { useRoomList, useTeammates } from '../state/use-reloading'
import { ROOM } from '../texts'
import { ChatFrame } from './chat-frame'
import { type ProjectOnScreen, usePanelRoom } from './use-panel-room'
import { useUnread } from './use-unread'

const RoomScreen = lazyComponent(async () => (await import('../screen/room-screen')).RoomScreen)

type Props = ProjectOnScreen & {
  rooms: RoomsApi
  me: string
  engine: EngineClient
  shell?: DesktopShell
  /** The id of the room that is open as a full screen. */
  current: string | null
  open: boolean
  setOpen: (open: boolean) => void
  onOpenFull: (room: Room) => void
  /** Receives the ids of the visible rooms. */
  onLooking: (ids: string[]) => void
}

/** The floating chat of a person who is signed in: their rooms and teammates, or one room. */
export const TeamChat = ({
  project,
  repo,
  current,
  open,
  setOpen,
  onOpenFull,
  onLooking,
  ...host
}: Props) => {
  const { rooms } = host
  const list = useRoomList(rooms)
  const teammates = useTeammates(rooms)
  const { room, note, show, openDm } = usePanelRoom(rooms, host.me, { project, repo }, open, list.value)
  const [covered, setCovered] = useState(false)
  const onScreen = [current, open && !covered && room?.id].filter((id) => typeof id === 'string')
  const unread = useUnread(rooms, list.value, onScreen)
  const count = [...unread].filter((id) => !onScreen.includes(id)).length

  useEffect(() => {
    if (open) RoomScreen.preload() // so that a message can be typed as soon as a room is chosen
  }, [open])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the list is new at every render
  useEffect(() => {
    onLooking(onScreen)
    return () => onLooking([])
  }, [onLooking, onScreen.join()])

  const teammateRow = ({ userId, name, github, pc, dmRoomId }: Teammate) => {
    const dm = list.value.find(({ id }) => id === dmRoomId)
    return (
      <RoomRow
        key={userId}
        mark={<Avatar name={name} online={pc?.on} />}
        title={name}
        sub={github && ROOM.githubLogin(github)}
        time={whenText(dm?.lastMessageAt)}
        isUnread={dm && unread.has(dm.id)}
        onOpen={() => (dm ? show(dm) : openDm(userId))}
      />
    )
  }

  const close = () => setOpen(false)
  return (
    <ChatFrame open={open} setOpen={setOpen} count={count} roomId={room?.id}>
      {room ? (
        <>
          <Header onClose={close}>
            <IconButton label={ROOM.toList} onClick={() => show(null)}>
              <ArrowLeftIcon size={16} />
            </IconButton>
            <RoomMark
              room={room}
              online={teammates.some(({ userId, pc }) => userId === room.dm?.userId && pc?.on)}
            />
            <div className="ml-1.5 min-w-0 flex-1">
              <h2 className="truncate font-semibold">{roomTitle(room)}</h2>
              <p className="text-xs text-muted-foreground">
                {subtitleOf(list.value.find(({ id }) => id === room.id) ?? room)}
              </p>
            </div>
            <IconButton
              label={ROOM.openFull}
              onClick={() => {
                close()
                onOpenFull(room)
              }}
            >
              <MaximizeIcon size={14} />
            </IconButton>
          </Header>
          <ScreenGuard key={room.id}>
            <RoomScreen
              {...host}
              room={room}
              onLeft={() => show(null)}
              onCovered={setCovered}
              compact
              focused
            />
          </ScreenGuard>
        </>
      ) : (
        <>
          <Header onClose={close}>
            <h2 className="pl-3 text-lg font-semibold">{ROOM.teamChat}</h2>
            <p className="flex-1 pl-1 text-xs text-accent-text">{count > 0 && ROOM.unreadRooms(count)}</p>
          </Header>
          <div className="flex min-h-0 flex-col gap-2 overflow-y-auto p-2">
            {note && (
              <p
                role="status"
                className="flex gap-2 rounded-xl bg-muted px-3 py-2 text-sm text-muted-foreground"
              >
                <InfoIcon size={14} className="mt-0.75 shrink-0" />
                {note}
              </p>
            )}
            <RoomRows
              key={String(open)}
              rooms={rooms}
              heading={ROOM.rooms}
              list={list.value.filter(({ dm }) => !dm)}
              unread={unread}
              onOpen={show}
              onAdded={list.reload}
            />
            <div>
              <ListHeading>{ROOM.teammates}</ListHeading>
              {teammates.length === 0 && <ListHint>{ROOM.noTeammates}</ListHint>}
              {teammates.map(teammateRow)}
            </div>
          </div>
        </>
      )}
    </ChatFrame>
  )
}

const subtitleOf = ({ repo, dm, members }: Room) => {
  if (repo) return ROOM.aiInProject
  return dm ? ROOM.dmHint : ROOM.people(members)
}

const Header = ({ onClose, children }: { onClose: () => void; children: ReactNode }) => (
  <div className="flex min-h-14 shrink-0 items-center gap-1 border-b p-2">
    {children}
    <IconButton label={ROOM.closeChat} onClick={onClose}>
      <XIcon size={16} />
    </IconButton>
  </div>
)

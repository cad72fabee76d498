import { type ReactNode, useState } from 'react'
import { useChange } from '../../client/use-change'
import { Button, Dialog, EmptyState, LoadingState, Notice } from '../../kit'
import type { RoomsApi } from '../client/rooms-api'
import { RoomMark } from '../marks'
import { roomTitle } from '../state/labels'
import { useRoomList } from '../state/use-reloading'
import { ROOM } from '../texts'
import { RoomRow } from './room-row'

type Props = {
  rooms: RoomsApi
  share: (roomId: string) => Promise<unknown>
  /** Shows what will be shared. */
  children: ReactNode
  /** Called with the title of the chosen room, or with null if the person cancels. */
  onClose: (title: string | null) => void
}

/** Asks for the room in which to share something, such as a meeting's minutes. */
export const ShareToRoomDialog = ({ rooms, share, children, onClose }: Props) => {
  const list = useRoomList(rooms)
  /** The first list stays as it is: if a room moved under the pointer, a click would share into the wrong one. */
  const [listed, setListed] = useState(list.value)
  if (listed.length === 0 && list.value.length > 0) setListed(list.value)
  const [error, setError] = useState<string | null>(null)
  const { change } = useChange(setError)
  return (
    <Dialog label={ROOM.shareTitle} onClose={() => onClose(null)}>
      <h2 className="mb-3 text-lg font-semibold">{ROOM.shareTitle}</h2>
      {children}
      {!list.loaded && <LoadingState />}
      {list.loaded && listed.length === 0 && <EmptyState>{list.error ?? ROOM.shareNoRooms}</EmptyState>}
      {listed.map((room) => (
        <RoomRow
          key={room.id}
          mark={<RoomMark room={room} />}
          title={roomTitle(room)}
          sub={ROOM.people(room.members)}
          onOpen={() => change(() => share(room.id).then(() => onClose(roomTitle(room))))}
        />
      ))}
      {error && <Notice tone="failed">{error}</Notice>}
      <div className="mt-4 flex justify-end">
        <Button onClick={() => onClose(null)}>{ROOM.cancel}</Button>
      </div>
    </Dialog>
  )
}

import type { Room } from '@pelmoria/contract'
import { useState } from 'react'
import { ArrowRightIcon, IconButton, PlusIcon } from '../../kit'
import type { RoomsApi } from '../client/rooms-api'
import { RoomMark } from '../marks'
import { roomLine, roomTitle, whenText } from '../state/labels'
import { ROOM } from '../texts'
import { type FormMode, RoomForm } from './room-form'
import { ListHeading, ListHint, RoomRow } from './room-row'

type Props = {
  rooms: RoomsApi
  heading: string
  list: readonly Room[]
  unread?: ReadonlySet<string>
  current?: string | null
  onOpen: (room: Room) => void
  /** Called after the person has created or joined a room. */
  onAdded: () => void
}

/** Rooms under a heading, with buttons to create and to join one. */
export const RoomRows = ({ rooms, heading, list, unread, current, onOpen, onAdded }: Props) => {
  const [form, setForm] = useState<FormMode>()
  return (
    <div>
      <ListHeading
        action={
          <IconButton
            size="sm"
            label={ROOM.create}
            aria-expanded={form === 'create'}
            onClick={() => setForm(form === 'create' ? undefined : 'create')}
          >
            <PlusIcon size={16} />
          </IconButton>
        }
      >
        {heading}
      </ListHeading>
      {list.length === 0 && !form && <ListHint>{ROOM.empty}</ListHint>}
      {list.map((room) => (
        <RoomRow
          key={room.id}
          mark={<RoomMark room={room} />}
          title={roomTitle(room)}
          sub={roomLine(room)}
          time={whenText(room.lastMessageAt)}
          isUnread={unread?.has(room.id) && room.id !== current}
          current={room.id === current}
          onOpen={() => onOpen(room)}
        />
      ))}
      {form ? (
        <RoomForm
          key={form}
          rooms={rooms}
          mode={form}
          onAdded={onAdded}
          onDone={(room) => {
            onOpen(room)
            setForm(undefined)
          }}
          onCancel={() => setForm(undefined)}
        />
      ) : (
        <button
          type="button"
          onClick={() => setForm('join')}
          className="flex h-9 w-full items-center gap-3 rounded-xl px-3 text-sm text-muted-foreground -outline-offset-2 hover:bg-muted hover:text-foreground"
        >
          <ArrowRightIcon size={16} className="w-8" />
          {ROOM.join}
        </button>
      )}
    </div>
  )
}

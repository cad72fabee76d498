import { ROOM_SERVER_DOWN, type Room } from '@pelmoria/contract'
import { type SubmitEvent, useEffect, useRef, useState } from 'react'
import { useChange } from '../../client/use-change'
import { Button, fieldClass, Notice } from '../../kit'
import type { RoomsApi } from '../client/rooms-api'
import { ROOM } from '../texts'
import { inviteToken } from './invite-token'

export type FormMode = 'create' | 'join'

type Props = {
  rooms: RoomsApi
  mode: FormMode
  /** Called after the person has created or joined a room. */
  onAdded: () => void
  /** Called with the created or joined room, unless the person has left the form meanwhile. */
  onDone: (room: Room) => void
  onCancel: () => void
}

const joinProblem = ({ message }: Error) => {
  if (message === ROOM_SERVER_DOWN) return message
  return message.includes('not_in_org') ? ROOM.joinNotInOrg : ROOM.joinBad
}

/** Creates a room, or joins one by its invitation. Pass the mode as `key`, so that a change of mode clears the form. */
export const RoomForm = ({ rooms, mode, onAdded, onDone, onCancel }: Props) => {
  const creates = mode === 'create'
  const [text, setText] = useState('')
  const [error, setError] = useState<string | null>(null)
  const { change } = useChange(setError, creates ? undefined : joinProblem)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => field.current?.focus(), [])

  const added = (room: Room) => {
    onAdded()
    // The field is no longer visible if the person has left the form meanwhile.
    if (field.current?.checkVisibility()) onDone(room)
  }
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    change(async () => {
      if (creates) return text.trim() && added(await rooms.create(text.trim()))
      const token = inviteToken(text)
      if (token) added(await rooms.join(token))
      else setError(ROOM.joinBad)
    })
  }

  const label = creates ? ROOM.createName : ROOM.joinPlaceholder
  return (
    <form onSubmit={submit} className="flex flex-col gap-2 px-3 py-2">
      <input
        ref={field}
        aria-label={label}
        placeholder={label}
        value={text}
        onChange={(event) => setText(event.target.value)}
        className={fieldClass()}
      />
      <div className="flex justify-end gap-2">
        <Button type="submit" variant="primary">
          {creates ? ROOM.createConfirm : ROOM.joinConfirm}
        </Button>
        <Button onClick={onCancel}>{ROOM.cancel}</Button>
      </div>
      {error && <Notice tone="failed">{error}</Notice>}
    </form>
  )
}

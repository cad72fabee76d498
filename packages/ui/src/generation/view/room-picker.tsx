/*
 * Loads the team rooms when it mounts or the client changes, and lists them as buttons. A click
 * locks the list and reports the room to the caller, which does the sharing and decides when to
 * unmount the dialog.
 */
import type { EngineClient, Room } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useState } from 'react'
import { Button, Dialog, LoadingState, Spinner } from '../../kit'
import { engineRoomsApi } from '../../rooms'
import { IMG } from '../texts'

interface Props {
  client: EngineClient
  onPick: (id: string, name: string) => void
  onFailed: (error: unknown) => void
  onClose: () => void
}

/** Asks in which team room to share the pictures. */
export const RoomPicker = ({ client, onPick, onFailed, onClose }: Props) => {
  // Undefined while loading, which shows the loading state; an empty array shows the text for no
  // rooms.
  const [rooms, setRooms] = useState<Room[]>()
  /** The chosen room. It shows a spinner, since uploading large pictures takes a while. */
  const [picked, setPicked] = useState<string>()
  // Calls the latest onFailed without making it a dependency. Otherwise an inline callback, new on
  // each render, would load the rooms again.
  const failed = useEffectEvent(onFailed)
  useEffect(() => {
    // Belongs to one run of the effect, so an answer that arrives after unmounting or a change of
    // client is dropped.
    let closed = false
    engineRoomsApi(client)
      .list()
      .then(
        (list) => closed || setRooms(list),
        (error) => closed || failed(error),
      )
    return () => {
      closed = true
    }
  }, [client])

  return (
    <Dialog label={IMG.roomPick} className="flex flex-col gap-4">
      <h2 className="text-lg font-semibold">{IMG.roomPick}</h2>
      {!rooms && <LoadingState />}
      {rooms?.length === 0 && <p className="text-sm text-muted-foreground">{IMG.noRooms}</p>}
      <div className="-mx-2 flex min-h-0 flex-col overflow-y-auto empty:hidden">
        {rooms?.map(({ id, dm, name }) => {
          // With || an empty dm name also falls back to the room's name.
          const shownName = dm?.name || name
          return (
            <button
              key={id}
              type="button"
              disabled={picked !== undefined}
              aria-busy={picked === id || undefined}
              onClick={() => {
                // Disables all the buttons, so a second click cannot share twice. Nothing here
                // resets it.
                setPicked(id)
                onPick(id, shownName)
              }}
              className="menu-item"
            >
              {shownName}
              {picked === id && <Spinner />}
            </button>
          )
        })}
      </div>
      <Button onClick={onClose} className="self-end">
        {IMG.cancelPick}
      </Button>
    </Dialog>
  )
}

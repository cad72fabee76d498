import type { Room } from '@pelmoria/contract'
import { useCallback, useEffect, useState } from 'react'
import type { RoomsApi } from '../client/rooms-api'
import { ROOM } from '../texts'

/** Which room the panel shows, or none for the list. Each opening goes to the room of the project on screen. */
export const usePanelRoom = (rooms: RoomsApi, repo: string | null, open: boolean) => {
  const [{ room, forRepo }, setShown] = useState<{ room: Room | null; forRepo: string | null }>({
    room: null,
    forRepo: repo,
  })
  const [note, setNote] = useState<string | null>(null)
  if (forRepo !== repo) setShown({ room: null, forRepo: repo })

  /** A late answer never replaces the room that the person has opened meanwhile. */
  const showIfOnList = useCallback((room: Room) => setShown((now) => (now.room ? now : { ...now, room })), [])

  useEffect(() => {
    if (!open || !repo) return
    let stopped = false
    setNote(null)
    rooms.projectRoom(repo).then(
      (room) => stopped || showIfOnList(room),
      ({ message }: Error) =>
        stopped ||
        setNote(message.includes('not_in_org') ? ROOM.notInOrg(repo.split('/')[0] ?? '') : message),
    )
    return () => {
      stopped = true
    }
  }, [rooms, repo, open, showIfOnList])

  return {
    room,
    note,
    show: (room: Room | null) => setShown((now) => ({ ...now, room })),
    openDm: (who: string) => {
      setNote(null)
      rooms.openDm(who).then(showIfOnList, ({ message }: Error) => setNote(message))
    },
  }
}

import type { Room } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useState } from 'react'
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

  /** A late answer never replaces a room that the person has opened since the call, when `before` was shown. */
  const showAnswer = useCallback(
    (room: Room, before: Room | null) =>
      setShown((now) => (now.room && now.room !== before ? now : { ...now, room })),
    [],
  )
  const shownNow = useEffectEvent(() => room)

  useEffect(() => {
    if (!open || !repo) return
    let stopped = false
    const before = shownNow()
    setNote(null)
    rooms.projectRoom(repo).then(
      (answer) => stopped || showAnswer(answer, before),
      ({ message }: Error) =>
        stopped ||
        setNote(message.includes('not_in_org') ? ROOM.notInOrg(repo.split('/')[0] ?? '') : message),
    )
    return () => {
      stopped = true
    }
  }, [rooms, repo, open, showAnswer])

  return {
    room,
    note,
    show: (room: Room | null) => setShown((now) => ({ ...now, room })),
    openDm: (who: string) => {
      setNote(null)
      rooms.openDm(who).then(
        (answer) => showAnswer(answer, null),
        ({ message }: Error) => setNote(message),
      )
    },
  }
}

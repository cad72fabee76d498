import type { Room } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { RoomsApi } from '../client/rooms-api'
import { messageDraft } from '../state/unfinished'
import { ROOM } from '../texts'

/** The project whose conversation is on screen. */
export interface ProjectOnScreen {
  project: string | null
  /** Its "owner/name", which may become known only later. */
  repo: string | null
}

/** Which room the panel shows, or none for the list. Each opening goes to the room of the project on screen. */
export const usePanelRoom = (
  rooms: RoomsApi,
  me: string,
  { project, repo }: ProjectOnScreen,
  open: boolean,
  list: readonly Room[],
) => {
  const [shown, setShown] = useState({ room: null as Room | null, project, repo })
  const { room } = shown
  const [note, setNote] = useState<string | null>(null)
  if (shown.project !== project || shown.repo !== repo) {
    // What is being written must not go to another room because the repository has become known.
    const isElsewhere = shown.project !== project && shown.repo !== repo
    setShown({ room: isElsewhere ? null : room, project, repo })
  }

  const roomId = room?.id
  const isListed = list.some(({ id }) => id === roomId)
  /** The panel's room, once it was in the list, which may take a while after its making. */
  const listed = useRef<string>(undefined)
  useEffect(() => {
    if (isListed) listed.current = roomId
    // Who has left it on the full screen comes back to the list.
    else if (!open && roomId && roomId === listed.current) setShown((now) => ({ ...now, room: null }))
  }, [roomId, isListed, open])

  /** A late answer never replaces a room that the person has opened since the call, when `before` was shown. */
  const showAnswer = useCallback(
    (room: Room, before: Room | null) =>
      setShown((now) => (now.room && now.room !== before ? now : { ...now, room })),
    [],
  )
  /** The room that was left open in the panel, when the project's own may take its place. */
  const left = useRef<Room>(null)
  const noteLeft = useEffectEvent(() => {
    left.current = repo ? room : null
  })
  useEffect(() => {
    if (open) noteLeft()
  }, [open])

  useEffect(() => {
    if (!open || !repo) return
    let stopped = false
    const before = left.current
    left.current = null // the person may go back to it
    setNote(null)
    const written = () => before && messageDraft(rooms, me, before.id).snapshot()
    const writtenBefore = written()
    rooms.projectRoom(repo).then(
      (answer) => stopped || showAnswer(answer, written() === writtenBefore ? before : null),
      ({ message }: Error) =>
        stopped ||
        setNote(message.includes('not_in_org') ? ROOM.notInOrg(repo.split('/')[0] ?? '') : message),
    )
    return () => {
      stopped = true
    }
  }, [rooms, me, repo, open, showAnswer])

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

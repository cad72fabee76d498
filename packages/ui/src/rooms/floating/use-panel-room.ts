import type { Room } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { RoomsApi } from '../client/rooms-api'
import { messageDraft } from '../state/unfinished'
import { ROOM } from '../texts'

/** The project whose conversation is on screen. */
export interface ProjectOnScreen {
  project: string | null
  /** The "owner/name" of the project's repository, which may become known only later. */
  repo: string | null
}

/**
 * The room that the panel shows, or null for the list. When opened, the panel shows the room of the current project.
 */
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
    // If only the repository became known, keep the room: a message being written must not go to another one.
    const isElsewhere = shown.project !== project && shown.repo !== repo
    setShown({ room: isElsewhere ? null : room, project, repo })
  }

  const roomId = room?.id
  const isListed = list.some(({ id }) => id === roomId)
  /** The id of the panel's room, once the list has contained it. For a new room that may take a while. */
  const listed = useRef<string>(undefined)
  useEffect(() => {
    if (isListed) listed.current = roomId
    // The room has gone from the list, for example because the person left it in the full-screen view.
    else if (!open && roomId && roomId === listed.current) setShown((now) => ({ ...now, room: null }))
  }, [roomId, isListed, open])

  /**
   * Shows the room that a call returned. `before` is the room at the time of the call: if the person has opened another
   * one since, that one stays.
   */
  const showAnswer = useCallback(
    (room: Room, before: Room | null) =>
      setShown((now) => (now.room && now.room !== before ? now : { ...now, room })),
    [],
  )
  /** The room that the panel showed when it was last open. The room of the current project may replace it. */
  const roomBeforeOpening = useRef<Room>(null)
  const rememberOpenRoom = useEffectEvent(() => {
    roomBeforeOpening.current = repo ? room : null
  })
  useEffect(() => {
    if (open) rememberOpenRoom()
  }, [open])

  useEffect(() => {
    if (!open || !repo) return
    let stopped = false
    const before = roomBeforeOpening.current
    roomBeforeOpening.current = null // only once: if the person returns to that room, it stays
    setNote(null)
    // If the person types in the open room while the call runs, that room stays.
    const currentDraft = () => before && messageDraft(rooms, me, before.id).state
    const draftBefore = currentDraft()
    rooms.projectRoom(repo).then(
      (answer) => stopped || showAnswer(answer, currentDraft() === draftBefore ? before : null),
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

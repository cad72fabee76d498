import type { DesktopShell } from '@pelmoria/contract'
import { useEffect } from 'react'
import { readNoticeTarget } from '../boot/shell-messages'
import { useSubscription } from '../kit'
import { useRecording } from '../meetings/entry'
import type { RoomsApi } from '../rooms'
import type { Route } from '../routes/route'
import { cardPlaceOf, keptWork } from '../unsaved'

/** Suppresses system notices about what is on screen, and opens the target of a notice that the person presses. */
export const useNotices = (
  shell: DesktopShell | undefined,
  rooms: RoomsApi | undefined,
  /** The ids of the rooms and conversations that are drawn. */
  onScreen: { rooms: string[]; sessions: string[] },
  onRoute: (route: Route) => void,
): void => {
  const notices = shell?.notices
  const popup = shell?.approvalPopup
  const recording = useRecording()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the record is new at every render
  useEffect(() => {
    notices?.viewing({ ...onScreen, recording })
  }, [notices, recording, JSON.stringify(onScreen)])

  // Input that the person began on a card of the pop-up also appears on the same card in the chat.
  useEffect(() => popup?.onBegun((id, begun) => keptWork.put(cardPlaceOf(id), begun ?? undefined)), [popup])

  useSubscription(notices?.onOpen, (pressed) => {
    const target = readNoticeTarget(pressed)
    if (target?.kind === 'zun') onRoute({ kind: 'zun' })
    if (target?.kind === 'session' && target.projectId !== null) {
      onRoute({ kind: 'session', key: target.key, projectId: target.projectId })
    }
    if (target?.kind !== 'room') return
    rooms?.list().then(
      (list) => {
        const room = list.find(({ id }) => id === target.roomId)
        if (room) onRoute({ kind: 'room', room })
      },
      () => {}, // ignore the error: pressing the notice has at least shown the window
    )
  })
}

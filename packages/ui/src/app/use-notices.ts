import type { DesktopShell } from '@pelmoria/contract'
import { useEffect, useEffectEvent } from 'react'
import { readNoticeTarget } from '../boot/shell-messages'
import type { Route } from '../routes/route'

/** Keeps notices of the system away from what is on screen, and opens what the person presses one for. */
export const useNotices = (
  shell: DesktopShell | undefined,
  /** The ids of the conversations that are drawn. */
  onScreen: string[],
  onRoute: (route: Route) => void,
): void => {
  const notices = shell?.notices
  const open = useEffectEvent(onRoute)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the list is new at every render
  useEffect(() => {
    notices?.viewing({ rooms: [], sessions: onScreen })
  }, [notices, onScreen.join()])

  useEffect(
    () =>
      notices?.onOpen((pressed) => {
        const target = readNoticeTarget(pressed)
        if (target?.kind === 'zun') open({ kind: 'zun' })
        if (target?.kind === 'session' && target.projectId !== null) {
          open({ kind: 'session', key: target.key, projectId: target.projectId })
        }
      }),
    [notices],
  )
}

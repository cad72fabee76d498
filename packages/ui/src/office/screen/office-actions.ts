import type { Room } from '@pelmoria/contract'
import type { ScreenHost } from '../../routes/screen'
import { OFFICE } from '../texts'

export type OfficeActions = ReturnType<typeof officeActions>

/** What the buttons of the office screen open. */
export const officeActions = ({ shell, onRoute, onExpand }: ScreenHost) => ({
  onOpenSession: (key: string, projectId: string) => onRoute({ kind: 'session', key, projectId }),
  /** Opens the assistant's chat with the beginning of a message to a teammate. */
  onMessage: (person: string) => onRoute({ kind: 'zun', draft: OFFICE.askDraft(person) }),
  onOpenZun: () => onRoute({ kind: 'zun' }),
  onOpenRoom: (room: Room) => onRoute({ kind: 'room', room }),
  onShowProject: onExpand,
  /** A PC's team network is set up only at the PC itself. */
  onSettings: shell && (() => onRoute({ kind: 'settings' })),
})

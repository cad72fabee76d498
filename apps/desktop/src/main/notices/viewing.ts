import { isRecord, type NoticeTarget, texts } from '@pelmoria/contract'
import type { AppWindow } from '../platform'

const ON_SCREEN_MAX = 16
const VIEW_ID = /^[\w:-]{1,128}$/

/** What the main window's page shows and does. Among the sessions, "zun" is the assistant's conversation. */
export interface Viewing {
  rooms: readonly string[]
  sessions: readonly string[]
  /** Whether the page records a meeting. */
  recording: boolean
}

export const readViewing = (value: unknown): Viewing | undefined =>
  isRecord(value)
    ? {
        rooms: readIds(value.rooms),
        sessions: readIds(value.sessions),
        recording: value.recording === true,
      }
    : undefined

const readIds = (list: unknown): string[] =>
  texts(list)
    .filter((id) => VIEW_ID.test(id))
    .slice(0, ON_SCREEN_MAX)

/** Whether the person can see the target in the main window right now. */
export const onScreen = (window: AppWindow | null, viewing: Viewing, target: NoticeTarget): boolean => {
  if (!window?.visible || window.minimized || !window.focused) return false
  switch (target.kind) {
    case 'app':
      return true
    case 'room':
      return viewing.rooms.includes(target.roomId)
    case 'zun':
      return viewing.sessions.includes('zun')
    case 'session':
      return viewing.sessions.includes(target.key)
  }
}

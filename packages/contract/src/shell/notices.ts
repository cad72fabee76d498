import type { Channels } from './channels'

/** What to open when the person clicks a system notification. */
export type NoticeTarget =
  | { kind: 'zun' }
  | { kind: 'app' }
  | { kind: 'room'; roomId: string }
  | { kind: 'session'; key: string; projectId: string | null }

/** The settings: notifications of team rooms, notifications of pending approvals, and the approval pop-up. */
export const NOTICE_KINDS = ['rooms', 'waits', 'popup'] as const
export type NoticeKind = (typeof NOTICE_KINDS)[number]

export type NoticeSwitches = Record<NoticeKind, boolean>

export interface NoticeSettings extends NoticeSwitches {
  /**
   * The operating system refused the last notification. Missing in the answer to a `set` call that was refused or
   * invalid.
   */
  blocked?: boolean
}

export interface ShellNotices {
  settings(): Promise<NoticeSettings>
  set(which: NoticeKind, on: boolean): Promise<NoticeSettings>
  /**
   * Reports the team rooms and conversations on screen, the latter by their keys or "zun". They get no notifications
   * while the main window has the focus. `recording` is whether the window records a meeting, which a notification tells
   * when the person closes it.
   */
  viewing(now: { rooms: string[]; sessions: string[]; recording: boolean }): void
  /**
   * Calls the listener with the target of each notification that the person clicks; returns the unsubscribe function.
   */
  onOpen(listener: (target: NoticeTarget) => void): () => void
}

export const NOTICES_CHANNELS: Channels<ShellNotices> = {
  settings: ['request', 'notices:settings'],
  set: ['request', 'notices:set'],
  viewing: ['message', 'notices:viewing'],
  onOpen: ['push', 'notices:open'],
}

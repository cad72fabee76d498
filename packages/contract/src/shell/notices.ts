import type { Channels } from './channels'

/** What the person wants to see after pressing a notice of the system. */
export type NoticeTarget =
  | { kind: 'zun' }
  | { kind: 'app' }
  | { kind: 'room'; roomId: string }
  | { kind: 'session'; key: string; projectId: string | null }

/** The switches: notices of team rooms, notices of what waits for the person, and the approval pop-up. */
export const NOTICE_KINDS = ['rooms', 'waits', 'popup'] as const
export type NoticeKind = (typeof NOTICE_KINDS)[number]

export type NoticeSwitches = Record<NoticeKind, boolean>

export interface NoticeSettings extends NoticeSwitches {
  /** The system refused the latest notice. Absent in the answer to a refused change. */
  blocked?: boolean
}

export interface ShellNotices {
  settings(): Promise<NoticeSettings>
  set(which: NoticeKind, on: boolean): Promise<NoticeSettings>
  /** Says which conversations are on screen, by their keys or "zun": no notice tells of those. */
  viewing(onScreen: { rooms: string[]; sessions: string[] }): void
  /** Hears the target of each notice that the person presses; the answer stops it. */
  onOpen(listener: (target: NoticeTarget) => void): () => void
}

export const NOTICES_CHANNELS: Channels<ShellNotices> = {
  settings: ['request', 'notices:settings'],
  set: ['request', 'notices:set'],
  viewing: ['message', 'notices:viewing'],
  onOpen: ['push', 'notices:open'],
}

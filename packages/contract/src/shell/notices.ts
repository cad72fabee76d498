import type { Channels } from './channels'

/** What the person wants to see after pressing a notice of the system. */
export type NoticeTarget =
  | { kind: 'zun' }
  | { kind: 'app' }
  | { kind: 'room'; roomId: string }
  | { kind: 'session'; key: string; projectId: string | null }

export interface ShellNotices {
  /** Says which conversations are on screen, by their keys or "zun": no notice tells of those. */
  viewing(onScreen: { rooms: string[]; sessions: string[] }): void
  /** Hears the target of each notice that the person presses; the answer stops it. */
  onOpen(listener: (target: NoticeTarget) => void): () => void
}

export const NOTICES_CHANNELS: Channels<ShellNotices> = {
  viewing: ['message', 'notices:viewing'],
  onOpen: ['push', 'notices:open'],
}

/** What the person wants to see after pressing a notice of the system. */
export type NoticeTarget =
  | { kind: 'zun' }
  | { kind: 'app' }
  | { kind: 'room'; roomId: string }
  | { kind: 'session'; key: string; projectId: string | null }

interface ShellNotices {
  /** Says which conversations are on screen, by their keys or "zun": no notice tells of those. */
  viewing(onScreen: { rooms: string[]; sessions: string[] }): void
  /** Hears the target of each notice that the person presses; the answer stops it. */
  onOpen(listener: (target: unknown) => void): () => void
}

/** What only a window of the desktop application can do. Pages elsewhere have no shell and hide these actions. */
export interface DesktopShell {
  /** The folder that the person chose, or null. */
  pickFolder(): Promise<string | null>
  openPath(path: string): Promise<void>
  showInFolder(path: string): Promise<void>
  openExternal(url: string): Promise<void>
  /** Where a dropped or chosen file lies on this PC; null for one that exists only in the page. */
  pathForFile(file: unknown): Promise<string | null>
  notices: ShellNotices
}

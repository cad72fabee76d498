/** What only a window of the desktop application can do. Pages elsewhere have no shell and hide these actions. */
export interface DesktopShell {
  /** The folder that the person chose, or null. */
  pickFolder(): Promise<string | null>
  openPath(path: string): Promise<void>
  showInFolder(path: string): Promise<void>
  openExternal(url: string): Promise<void>
  /** Where a dropped or chosen file lies on this PC; null for one that exists only in the page. */
  pathForFile(file: unknown): Promise<string | null>
}

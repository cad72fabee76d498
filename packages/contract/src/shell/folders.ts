import type { Channels } from './channels'

/** Folders and links. Opening never fails in the page: what cannot be opened is the operating system's concern. */
export interface ShellFolders {
  /** The folder that the person chose, or null. */
  pickFolder(): Promise<string | null>
  openPath(path: string): Promise<void>
  showInFolder(path: string): Promise<void>
  openExternal(url: string): Promise<void>
}

export const FOLDERS_CHANNELS: Channels<ShellFolders> = {
  pickFolder: ['request', 'shell:pickFolder'],
  openPath: ['request', 'shell:openPath'],
  showInFolder: ['request', 'shell:showInFolder'],
  openExternal: ['request', 'shell:openExternal'],
}

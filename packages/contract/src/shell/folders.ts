import type { Channels } from './channels'

/** Folders and links. Opening never throws in the page; the operating system reports its own errors. */
export interface ShellFolders {
  /** The folder that the person chose; null when they cancelled. */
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

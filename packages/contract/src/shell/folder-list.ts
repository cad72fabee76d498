import type { Channels } from './channels'

export interface FolderEntry {
  name: string
  path: string
}

export interface FolderListing {
  path: string
  /** Null at the top. */
  parent: string | null
  /** By name, without the hidden ones. */
  folders: FolderEntry[]
}

/** Where the desktop has no folder chooser, `pickFolder` asks the page to draw one. */
export interface ShellFolderList {
  /** The page must `answer`. Until then it may look at folders. */
  onAsk(listener: (start: string) => void): () => void
  list(path: string): Promise<FolderListing>
  /** Gives the new folder's path. */
  make(parent: string, name: string): Promise<string>
  answer(path: string | null): void
}

export const FOLDER_LIST_CHANNELS: Channels<ShellFolderList> = {
  onAsk: ['push', 'folderList:ask'],
  list: ['request', 'folderList:list'],
  make: ['request', 'folderList:make'],
  answer: ['message', 'folderList:answer'],
}

import type { Channels } from './channels'

export interface FolderEntry {
  name: string
  path: string
}

export interface FolderListing {
  path: string
  /** Null for a root folder. */
  parent: string | null
  /** Sorted by name, without hidden folders. */
  folders: FolderEntry[]
}

/** For desktops without a folder chooser: there `pickFolder` asks the page to show one. */
export interface ShellFolderList {
  /** Called when the page should show a chooser. The page must call `answer`, and may list folders until then. */
  onAsk(listener: (start: string) => void): () => void
  list(path: string): Promise<FolderListing>
  /** Creates a folder; returns its path. */
  make(parent: string, name: string): Promise<string>
  answer(path: string | null): void
}

export const FOLDER_LIST_CHANNELS: Channels<ShellFolderList> = {
  onAsk: ['push', 'folderList:ask'],
  list: ['request', 'folderList:list'],
  make: ['request', 'folderList:make'],
  answer: ['message', 'folderList:answer'],
}

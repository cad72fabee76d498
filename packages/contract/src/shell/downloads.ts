import type { Channels } from './channels'

/** Reports finished downloads, since the application's windows have no download list. */
export interface ShellDownloads {
  /** Calls the listener with the path of each file saved in the downloads folder; returns the unsubscribe function. */
  onSaved(listener: (path: string) => void): () => void
}

export const DOWNLOADS_CHANNELS: Channels<ShellDownloads> = {
  onSaved: ['push', 'downloads:saved'],
}

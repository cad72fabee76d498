import type { Channels } from './channels'

/** The application's windows lack the browser's own list of downloads. */
export interface ShellDownloads {
  /** Hears the path of each file that has been saved in the downloads folder; the answer stops it. */
  onSaved(listener: (path: string) => void): () => void
}

export const DOWNLOADS_CHANNELS: Channels<ShellDownloads> = {
  onSaved: ['push', 'downloads:saved'],
}

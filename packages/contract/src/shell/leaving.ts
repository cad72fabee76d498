import type { Channels } from './channels'

/** Lets a page save its unsaved work before its window closes. */
export interface ShellLeaving {
  /** Tells the window that the page listens to `onLeave` and will call `left`. */
  hears(): void
  /** The window is about to close. The page saves its work, and then calls `left`. */
  onLeave(listener: () => void): () => void
  left(): void
}

export const LEAVING_CHANNELS: Channels<ShellLeaving> = {
  hears: ['message', 'leaving:hears'],
  onLeave: ['push', 'leaving:leave'],
  left: ['message', 'leaving:left'],
}

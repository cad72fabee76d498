import type { Channels } from './channels'

/** The last words between a window and its page, which may hold what the person has not saved. */
export interface ShellLeaving {
  /** The page will answer `onLeave`. */
  hears(): void
  /** The window is about to close. The page puts away what is not saved, and then says `left`. */
  onLeave(listener: () => void): () => void
  left(): void
}

export const LEAVING_CHANNELS: Channels<ShellLeaving> = {
  hears: ['message', 'leaving:hears'],
  onLeave: ['push', 'leaving:leave'],
  left: ['message', 'leaving:left'],
}

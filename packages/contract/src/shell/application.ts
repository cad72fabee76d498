import type { Channels } from './channels'

/** The way to quit on a desktop that shows no tray icon, where closing the window only minimises it. */
export interface ShellApplication {
  hasTray(): Promise<boolean>
  onTray(listener: (shown: boolean) => void): () => void
  /** Whether quitting would cut something off: an agent, a recording, or minutes in the making. */
  isWorking(): Promise<boolean>
  quit(): void
}

export const APPLICATION_CHANNELS: Channels<ShellApplication> = {
  hasTray: ['request', 'application:hasTray'],
  onTray: ['push', 'application:tray'],
  isWorking: ['request', 'application:isWorking'],
  quit: ['message', 'application:quit'],
}

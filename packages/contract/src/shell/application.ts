import type { Channels } from './channels'

/**
 * For the quit button, which replaces the tray menu on desktops without a tray icon. Closing the window there only
 * minimises it.
 */
export interface ShellApplication {
  hasTray(): Promise<boolean>
  onTray(listener: (shown: boolean) => void): () => void
  /** Whether quitting would interrupt an agent, a recording, or minutes that are being written. */
  isWorking(): Promise<boolean>
  quit(): void
}

export const APPLICATION_CHANNELS: Channels<ShellApplication> = {
  hasTray: ['request', 'application:hasTray'],
  onTray: ['push', 'application:tray'],
  isWorking: ['request', 'application:isWorking'],
  quit: ['message', 'application:quit'],
}

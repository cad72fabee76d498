import type { DesktopShell, EngineClient } from '@pelmoria/contract'

declare global {
  /** The application defines both in its own windows, before the first script of the page. */
  interface Window {
    pelmoria?: EngineClient & { version: number }
    pelmoriaShell?: DesktopShell
  }
}

/** The engine of this PC; none in a window that the application did not open. */
export const ipcClient = (): EngineClient | undefined => window.pelmoria

export const desktopShell = (): DesktopShell | undefined => globalThis.window?.pelmoriaShell

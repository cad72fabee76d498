/*
 * Builds the tray icon and ties it to the main window. Opening and quitting come in as callbacks,
 * what onShown reports is pushed to the window, and over the same channels the page can ask for
 * hasTray and isWorking or quit. The window is looked up at each push, not kept.
 */
import { APPLICATION_CHANNELS } from '@pelmoria/contract'
import { push, serve } from '../bridge/serve'
import { trayIcon } from '../icons'
import type { AppWindow, DesktopPlatform, Tray } from '../platform'

const TEXTS = { open: '열기', quit: '끝내기' }

interface TrayDeps {
  platform: Pick<DesktopPlatform, 'tray' | 'handle' | 'on'>
  win(): AppWindow | null
  isWorking(): boolean
  open(): void
  quit(): void
}

/** Creates the tray icon. If the desktop shows none, the main window has a quit button. */
export const createTray = ({ platform, win, isWorking, open, quit }: TrayDeps): Tray => {
  const tray = platform.tray({
    icon: trayIcon(process.platform),
    tip: 'pelmoria',
    menu: [
      { label: TEXTS.open, run: open },
      { label: TEXTS.quit, run: quit },
    ],
    activate: open,
    onShown: (shown) => push(win(), APPLICATION_CHANNELS, 'onTray', shown),
  })
  serve(
    platform,
    APPLICATION_CHANNELS,
    { from: win },
    { hasTray: () => tray.shown, isWorking, quit: () => quit() },
  )
  return tray
}

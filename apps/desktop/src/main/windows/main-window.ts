import type { AppWindow, DesktopPlatform, Tray } from '../platform'

interface MainWindowDeps {
  platform: Pick<DesktopPlatform, 'openWindow'>
  tray: Pick<Tray, 'shown'>
  quitting(): boolean
}

/** Makes the main window. It closes only when the application quits. */
export const createWindow = async ({ platform, tray, quitting }: MainWindowDeps): Promise<AppWindow> => {
  const window = await platform.openWindow({
    page: 'index.html',
    title: 'pelmoria',
    width: 1280,
    height: 820,
    background: '#ffffff',
  })
  // Without a tray icon, a hidden window could not be brought back.
  window.onClose(() => (quitting() ? 'close' : tray.shown ? 'hide' : 'minimize'))
  return window
}

import type { AppWindow, DesktopPlatform, Tray } from '../platform'
import type { PanelWindows } from './panel-windows'

interface MainWindowDeps {
  platform: Pick<DesktopPlatform, 'openWindow'>
  tray: Pick<Tray, 'shown'>
  panels: Pick<PanelWindows, 'closeAll'>
  quitting(): boolean
  /** Whether the window opens hidden. */
  hidden: boolean
  /** Called when the person closes the window, which stays open in the background. */
  onClosed(): void
  /** Called when the window gets the focus, loses it or is hidden. */
  onFocus(focused: boolean): void
}

/** Creates the main window. It closes only when the application quits. */
export const createWindow = async ({
  platform,
  tray,
  panels,
  quitting,
  hidden,
  onClosed,
  onFocus,
}: MainWindowDeps): Promise<AppWindow> => {
  const window = await platform.openWindow({
    page: 'index.html',
    title: 'pelmoria',
    width: 1280,
    height: 820,
    background: '#ffffff',
    hidden,
    script: 'globalThis.pelmoriaMainWindow = true',
  })
  window.onClose(() => {
    void panels.closeAll()
    if (quitting()) return 'close'
    onClosed()
    // Without a tray icon, a hidden window could not be shown again.
    return tray.shown ? 'hide' : 'minimize'
  })
  window.on('focus', () => onFocus(true))
  window.on('blur', () => onFocus(false))
  window.on('hide', () => onFocus(false))
  if (window.focused) onFocus(true)
  return window
}

import type { Engine } from '@pelmoria/engine'
import type { AppWindow, DesktopPlatform, Tray } from './platform'
import { newerNewcomer } from './versions'

/** The running application: its window, its engine, its place in the tray, and the ways in and out. */
export class Shell {
  engine: Engine | null = null
  tray: Tray | null = null
  /** The end has begun, and what fails from here on is no news. */
  quitting = false
  private window: AppWindow | null = null
  private opening: Promise<AppWindow> | null = null
  private readyForPages = false

  constructor(
    readonly platform: DesktopPlatform,
    /** Nothing is shown in a background launch. */
    readonly background: boolean,
  ) {
    platform.onBeforeQuit(() => this.stop())
  }

  /** The windows whose pages belong to the application, as they are now. */
  readonly windows = (): AppWindow[] => (this.window && !this.window.destroyed ? [this.window] : [])

  /** False: the application runs already, and it has been told of this start. */
  takeInstanceLock(): Promise<boolean> {
    const { platform } = this
    const me = { version: platform.version, exe: process.execPath }
    return platform.takeInstanceLock(me, (newcomer) => void this.meet(newcomer))
  }

  /** Makes the main window, until its page has loaded. Everything that it asks for must be registered by now. */
  async openFirst(): Promise<void> {
    this.readyForPages = true
    const window = await this.mainWindow()
    await window.loaded
  }

  /** Brings the main window up. While the application still starts, its first window is on its way. */
  readonly open = async (): Promise<void> => {
    if (!this.readyForPages || this.quitting) return
    try {
      const window = await this.mainWindow()
      if (this.background) return
      if (window.minimized) await window.restore()
      await window.show()
      await window.focus()
    } catch (error) {
      console.error('[pelmoria] the window could not be brought up', error)
    }
  }

  readonly quit = async (): Promise<void> => {
    await this.stop()
    await this.platform.quit()
  }

  /** A newer build takes over; any other second start brings the window up. */
  private async meet(newcomer: unknown): Promise<void> {
    const { platform } = this
    const newer = platform.packaged ? newerNewcomer(platform.version, newcomer) : null
    if (!newer) return this.open()
    platform.relaunchAfterExit(newer.exe)
    await this.quit()
  }

  /** Ends the engine once, whoever began the end of the application: no agent may work on unseen. */
  private async stop(): Promise<void> {
    this.quitting = true
    const { engine } = this
    this.engine = null
    await engine?.stop().catch((error: unknown) => console.error('[pelmoria] engine stop failed', error))
  }

  private async mainWindow(): Promise<AppWindow> {
    const [window] = this.windows()
    if (window) return window
    this.opening ??= this.makeMainWindow().finally(() => {
      this.opening = null
    })
    return this.opening
  }

  private async makeMainWindow(): Promise<AppWindow> {
    const window = await this.platform.openWindow({
      page: 'index.html',
      title: 'pelmoria',
      width: 1280,
      height: 820,
      background: '#ffffff',
    })
    this.window = window
    // The application lives on in the tray; without one, a hidden window could not be brought back.
    window.onClose(() => (this.quitting ? 'close' : this.tray?.shown ? 'hide' : 'minimize'))
    return window
  }
}

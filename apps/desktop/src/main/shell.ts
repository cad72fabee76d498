import type { AppWindow, DesktopPlatform } from './platform'
import { executableOf } from './release'
import { updateLog } from './updater/update-log'
import { type Instance, newerNewcomer } from './versions'
import { bringUp } from './windows/bring-up'
import { Leaving } from './windows/leaving'
import { PanelWindows } from './windows/panel-windows'

/** Tells the next start not to show its window. */
export const HIDDEN = '--hidden'

/** The life of the process: the single instance, the windows, and the stop before it ends. */
export class Shell {
  readonly panels: PanelWindows
  private readonly leaving: Leaving
  private leavingPages: Promise<unknown> | undefined
  private window: AppWindow | null = null
  private opening: Promise<AppWindow> | null = null
  /** Absent until everything that a page asks for is registered. */
  private createWindow: (() => Promise<AppWindow>) | undefined
  private readonly stops: (() => unknown)[] = []
  private stopping: Promise<void> | undefined
  private successor: Instance | null = null

  constructor(
    readonly platform: DesktopPlatform,
    /** Nothing is shown in a background launch. */
    readonly background: boolean,
    /** The main window opens as hidden as it was before an update, unless the person asks for it. */
    public hidden = false,
  ) {
    this.leaving = new Leaving(platform, () => this.windows())
    this.panels = new PanelWindows({ platform, main: this.win, leaving: this.leaving })
    this.onStop(this.pagesLeft)
    // Whoever began the quit: no agent may work on unseen.
    platform.onBeforeQuit(() => this.stop().catch(logStopFailure))
  }

  /** The script that starts this build. */
  get exe(): string {
    return executableOf(this.platform)
  }

  /** True once a newer build was asked to take over. */
  get handedOver(): boolean {
    return this.successor !== null
  }

  /** True once a quit has begun. */
  readonly quitting = (): boolean => this.stopping !== undefined

  /** The main window, while it lives. */
  readonly win = (): AppWindow | null => (this.window?.destroyed ? null : this.window)

  /** The windows that may call the engine and get its events, as they are now. */
  readonly windows = (): AppWindow[] =>
    [this.win(), ...this.panels.windows()].filter((window) => window !== null)

  /** False: the application runs already, and it has been told of this start. */
  takeInstanceLock(): Promise<boolean> {
    const { platform } = this
    const me = { version: platform.version, exe: this.exe }
    return platform.takeInstanceLock(me, (newcomer) => void this.onSecondStart(newcomer))
  }

  /** Makes the first main window. `open` makes later ones in the same way. */
  openFirst(createWindow: () => Promise<AppWindow>): Promise<AppWindow> {
    this.createWindow = createWindow
    return this.ensureWindow(createWindow)
  }

  /** Brings the main window up. While the application still starts, its first window is on its way. */
  readonly open = async (): Promise<void> => {
    this.hidden = false
    if (!this.createWindow || this.quitting()) return
    try {
      const window = await this.ensureWindow(this.createWindow)
      if (!this.background) await bringUp(window)
    } catch (error) {
      console.error('[pelmoria] the window could not be brought up', error)
    }
  }

  /**
   * Registers a part of `stop`: the engine and what works with it. What must end after the engine belongs in the
   * platform's `onBeforeQuit` or `onWillQuit`. A piece that is made after the stop began is stopped at once.
   */
  onStop(stop: () => unknown): void {
    if (this.quitting()) Promise.resolve().then(stop).catch(logStopFailure)
    else this.stops.push(stop)
  }

  /** Begins the registered stops in their order, once. Every caller waits for all of them and gets the first failure. */
  readonly stop = (): Promise<void> => {
    this.stopping ??= Promise.allSettled(this.stops.map((stop) => Promise.resolve().then(stop))).then(
      (results) => {
        for (const result of results) if (result.status === 'rejected') throw result.reason
      },
    )
    return this.stopping
  }

  /** For a stop: resolves when no page holds anything that is not saved. The panel windows have closed by then. */
  readonly pagesLeft = (): Promise<unknown> => {
    this.leavingPages ??= this.leavePages()
    return this.leavingPages
  }

  readonly quit = (): Promise<void> => this.platform.quit()

  readonly restart = (): Promise<void> => {
    const wasHidden = this.quitting() ? this.hidden : this.win()?.visible === false
    const hidden = !this.successor && wasHidden
    this.platform.relaunchAfterExit(this.successor?.exe ?? this.exe, hidden ? [HIDDEN] : [])
    return this.quit()
  }

  private async leavePages(): Promise<void> {
    const window = this.win()
    this.hidden = window?.visible === false
    await Promise.allSettled([this.panels.closeAll(), window && this.leaving.askPage(window)])
    // Nothing is left in it, and an agent at work may take seconds to stop.
    window?.hide().catch(() => {}) // it has closed already
  }

  /** A newer build takes over; any other second start brings the window up. */
  private async onSecondStart(newcomer: unknown): Promise<void> {
    const { platform } = this
    const newer = platform.packaged ? newerNewcomer(platform.version, newcomer) : null
    if (!newer) return this.open()
    const log = updateLog(platform.paths.data)
    log(`handing over ${platform.version} (${this.exe}) → ${newer.version} (${newer.exe})`)
    this.successor = newer
    await this.restart()
  }

  private async ensureWindow(createWindow: () => Promise<AppWindow>): Promise<AppWindow> {
    const live = this.win()
    if (live) return live
    this.opening ??= createWindow()
      .then((window) => {
        this.window = window
        return window
      })
      .finally(() => {
        this.opening = null
      })
    return this.opening
  }
}

const logStopFailure = (error: unknown): void => console.error('[pelmoria] engine stop failed', error)

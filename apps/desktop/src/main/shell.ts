import type { AppWindow, DesktopPlatform } from './platform'
import { executableOf } from './release'
import { updateLog } from './updater/update-log'
import { type Instance, newerNewcomer } from './versions'
import { bringUp } from './windows/bring-up'
import { Leaving } from './windows/leaving'
import { PanelWindows } from './windows/panel-windows'

/** The argument that makes the next start hide its window. */
export const HIDDEN = '--hidden'

/** The life cycle of the process: single instance, windows, and cleanup before it ends. */
export class Shell {
  readonly panels: PanelWindows
  private readonly leaving: Leaving
  private savingPages: Promise<unknown> | undefined
  private window: AppWindow | null = null
  private opening: Promise<AppWindow> | null = null
  /** Undefined until all channels that a page uses are registered. */
  private createWindow: (() => Promise<AppWindow>) | undefined
  private readonly stops: (() => unknown)[] = []
  private stopping: Promise<void> | undefined
  private successor: Instance | null = null

  constructor(
    readonly platform: DesktopPlatform,
    /** Whether this is a background launch, which shows no window. */
    readonly background: boolean,
    /**
     * Whether the main window opens hidden, because it was hidden before an update. Set to false when the person opens
     * it.
     */
    public hidden = false,
  ) {
    this.leaving = new Leaving(platform, () => this.windows())
    this.panels = new PanelWindows({ platform, main: this.win, leaving: this.leaving })
    this.onStop(this.savePages)
    // Stop the agents however the application quits: none may go on working unseen.
    platform.onBeforeQuit(() => this.stop().catch(logStopFailure))
  }

  /** The script that starts this build. */
  get exe(): string {
    const { packaged, paths } = this.platform
    return executableOf(paths.resources, packaged)
  }

  /** True once a newer build was asked to replace this one. */
  get handedOver(): boolean {
    return this.successor !== null
  }

  /** True once a quit has begun. */
  readonly quitting = (): boolean => this.stopping !== undefined

  /** Null while there is no main window. */
  readonly win = (): AppWindow | null => (this.window?.destroyed ? null : this.window)

  /** The windows that may call the engine and that get its events. */
  readonly windows = (): AppWindow[] =>
    [this.win(), ...this.panels.windows()].filter((window) => window !== null)

  /** False if the application is already running; that instance is notified of this start. */
  takeInstanceLock(): Promise<boolean> {
    const { platform } = this
    const me = { version: platform.version, exe: this.exe }
    return platform.takeInstanceLock(me, (newcomer) => void this.onSecondStart(newcomer))
  }

  /** Creates the first main window. Later ones are created by `open` with the same function. */
  openFirst(createWindow: () => Promise<AppWindow>): Promise<AppWindow> {
    this.createWindow = createWindow
    return this.ensureWindow(createWindow)
  }

  /** Opens the main window or brings it to the front. Does nothing until `openFirst` was called. */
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
   * Registers a cleanup for `stop`, for the engine and what works with it. What must end after the engine belongs in
   * the platform's `onBeforeQuit` or `onWillQuit`. If the stop has already begun, the cleanup runs at once.
   */
  onStop(stop: () => unknown): void {
    if (this.quitting()) Promise.resolve().then(stop).catch(logStopFailure)
    else this.stops.push(stop)
  }

  /** Runs the registered cleanups once. Every caller waits for all of them; rejects with the first error. */
  readonly stop = (): Promise<void> => {
    this.stopping ??= Promise.allSettled(this.stops.map((stop) => Promise.resolve().then(stop))).then(
      (results) => {
        for (const result of results) if (result.status === 'rejected') throw result.reason
      },
    )
    return this.stopping
  }

  /** A cleanup: resolves when all pages have saved their data and the panel windows are closed. */
  readonly savePages = (): Promise<unknown> => {
    this.savingPages ??= this.closePages()
    return this.savingPages
  }

  readonly quit = (): Promise<void> => this.platform.quit()

  readonly restart = (): Promise<void> => {
    // During a quit the window is hidden in any case. `hidden` then tells whether it was hidden before.
    const wasHidden = this.quitting() ? this.hidden : this.win()?.visible === false
    // If a newer build takes over, the person has just started it and expects its window.
    const startsHidden = !this.successor && wasHidden
    this.platform.relaunchAfterExit(this.successor?.exe ?? this.exe, startsHidden ? [HIDDEN] : [])
    return this.quit()
  }

  private async closePages(): Promise<void> {
    const window = this.win()
    this.hidden = window?.visible === false
    await Promise.allSettled([this.panels.closeAll(), window && this.leaving.askPage(window)])
    // The window is no longer needed, and a working agent may take seconds to stop.
    window?.hide().catch(() => {}) // already closed
  }

  /** Hands over to a newer build. Any other second start opens the main window. */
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

import { setTimeout as pause } from 'node:timers/promises'
import { Win32Windows } from './win32-windows'
import type { SystemWindow, WindowSystem } from './window-system'
import { X11Windows } from './x11-windows'

/** One of the browser's windows, operated through the operating system. */
export interface NativeWindow {
  id: number
  hide(): Promise<void>
  show(): Promise<void>
  showInactive(floating: boolean): Promise<void>
}

/** How long to wait until a new window or a new title appears in the system's list. */
const LISTED_WITHIN_MS = 3000

export function windowSystem(env: NodeJS.ProcessEnv): WindowSystem | undefined {
  if (process.platform === 'win32') return new Win32Windows()
  return process.platform === 'linux' && env.DISPLAY ? new X11Windows(env.DISPLAY) : undefined
}

/**
 * Finds the browser's windows in the system's list. The browser does not tell which window is which. So windows open
 * one after the other, and the only new one in the list is the right one.
 */
export class NativeWindows {
  /** Undefined if there is no screen, or if its windows cannot be controlled. */
  system: WindowSystem | undefined
  /** Only for systems that cannot hide a single window, just all of the application's windows at once. */
  setAllHidden: ((hidden: boolean) => Promise<void>) | undefined
  private readonly visible = new Set<string>()
  private allHidden = false
  /** The windows that existed before the latest one opened. */
  private earlier = new Set<number>()
  /** The ids of windows that have been hidden. They may reappear in the list at any time. */
  private readonly hidden = new Set<number>()
  /** Resolves once the latest window has opened, with the function that finds it in the system's list. */
  private lastOpened: Promise<(() => Promise<unknown>) | undefined> = Promise.resolve(undefined)

  /** After a restart of the browser, the old ids may belong to other windows. */
  forgetAll(): void {
    this.hidden.clear()
  }

  /**
   * Opens a window once the previous one has been found by its own `find`, since the system's list does not tell two
   * new windows apart.
   */
  openInTurn<T>(open: () => Promise<T>, find: () => Promise<unknown>): Promise<T> {
    const opened = this.lastOpened.then(async (findLast) => {
      if (findLast) {
        await findLast()
        const listed = await this.system?.list().catch(() => undefined) // then no window will be found
        this.earlier = new Set([...this.hidden, ...(listed ?? []).map(({ id }) => id)])
      }
      return open()
    })
    this.lastOpened = opened.then(
      () => find,
      () => undefined,
    )
    return opened
  }

  /**
   * The window that the browser process `process` has opened since the others were listed; undefined if there are none
   * or several.
   */
  async findNewWindow(process: number, stillOpen: () => boolean): Promise<NativeWindow | undefined> {
    const [only, ...others] = await this.waitFor(
      (one) => one.process === process && !this.earlier.has(one.id) && !one.title.startsWith('DevTools'),
      stillOpen,
    )
    return others.length === 0 ? this.toNativeWindow(only) : undefined
  }

  /** Waits for a window whose title contains this text. */
  async findTitled(text: string): Promise<NativeWindow | undefined> {
    return this.toNativeWindow((await this.waitFor(({ title }) => title.includes(text)))[0])
  }

  /**
   * Hides the whole application with its last window, on systems that cannot hide a single one. Call this before a
   * window is shown, and after it has been hidden.
   */
  async setVisible(window: string, visible: boolean): Promise<void> {
    if (visible) this.visible.add(window)
    else this.visible.delete(window)
    const allHidden = this.visible.size === 0
    if (allHidden === this.allHidden) return
    this.allHidden = allHidden
    await this.setAllHidden?.(allHidden).catch(() => {}) // the windows are minimised in any case
  }

  /** Waits until the system lists a `wanted` window. Returns all such windows, or none if that takes too long. */
  private async waitFor(
    wanted: (window: SystemWindow) => boolean,
    stillOpen = () => true,
  ): Promise<SystemWindow[]> {
    for (const limit = Date.now() + LISTED_WITHIN_MS; ; await pause(10)) {
      const windows = (await this.system?.list())?.filter(wanted)
      if (!windows || !stillOpen()) return []
      if (windows.length > 0 || Date.now() > limit) return windows
    }
  }

  private toNativeWindow(window: SystemWindow | undefined): NativeWindow | undefined {
    const { system } = this
    if (!window || !system) return undefined
    const { id } = window
    return {
      id,
      hide: () => {
        this.hidden.add(id)
        return system.hide(id)
      },
      show: () => system.show(id),
      showInactive: (floating) => system.showInactive(id, floating),
    }
  }
}

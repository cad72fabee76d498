import { setTimeout as pause } from 'node:timers/promises'
import { Win32Windows } from './win32-windows'
import type { SystemWindow, WindowSystem } from './window-system'
import { X11Windows } from './x11-windows'

/** One of the browser's windows as the operating system knows it. */
export interface NativeWindow {
  id: number
  hide(): Promise<void>
  show(): Promise<void>
  showInactive(floating: boolean): Promise<void>
}

/** A window takes a moment from the browser to the system's list, and so does a title. */
const LISTED_WITHIN_MS = 3000

export function windowSystem(env: NodeJS.ProcessEnv): WindowSystem | undefined {
  if (process.platform === 'win32') return new Win32Windows()
  return process.platform === 'linux' && env.DISPLAY ? new X11Windows(env.DISPLAY) : undefined
}

/**
 * Finds the browser's windows among the system's. The browser does not tell which is which, so windows open one
 * after the other, and each is the only new one.
 */
export class NativeWindows {
  /** Absent where there is no screen, or one whose windows are out of reach. */
  system: WindowSystem | undefined
  /** For a system that can hide only all of the application's windows at once. */
  setAllHidden: ((hidden: boolean) => Promise<void>) | undefined
  private readonly visible = new Set<string>()
  private allHidden = false
  /** The windows that were there before the one that opened last. */
  private earlier = new Set<number>()
  /** Windows that have been hidden: they may be listed again at any time. */
  private readonly hidden = new Set<number>()
  private lastOpened: Promise<(() => Promise<unknown>) | undefined> = Promise.resolve(undefined)

  /** A browser that was started anew gives the old numbers to other windows. */
  forgetAll(): void {
    this.hidden.clear()
  }

  /** Opens a window once the one before it has been found, by its `find`. */
  inTurn<T>(open: () => Promise<T>, find: () => Promise<unknown>): Promise<T> {
    const opened = this.lastOpened.then(async (findLast) => {
      if (findLast) {
        await findLast()
        const listed = await this.system?.list().catch(() => undefined) // then none will be found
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

  /** The window of this process that opened last; undefined when there are several. */
  async newest(process: number, stillOpen: () => boolean): Promise<NativeWindow | undefined> {
    const [only, ...others] = await this.waitFor(
      (one) => one.process === process && !this.earlier.has(one.id) && !one.title.startsWith('DevTools'),
      stillOpen,
    )
    return others.length === 0 ? this.take(only) : undefined
  }

  /** The window whose title holds this text. */
  async titled(text: string): Promise<NativeWindow | undefined> {
    return this.take((await this.waitFor(({ title }) => title.includes(text)))[0])
  }

  /** Call it before a window comes on the screen, and after it has left. */
  async noteVisible(window: string, visible: boolean): Promise<void> {
    if (visible) this.visible.add(window)
    else this.visible.delete(window)
    const allHidden = this.visible.size === 0
    if (allHidden === this.allHidden) return
    this.allHidden = allHidden
    await this.setAllHidden?.(allHidden).catch(() => {}) // they are minimised all the same
  }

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

  private take(window: SystemWindow | undefined): NativeWindow | undefined {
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

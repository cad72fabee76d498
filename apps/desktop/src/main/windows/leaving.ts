import { LEAVING_CHANNELS } from '@pelmoria/contract'
import { type Ipc, push, serve } from '../bridge/serve'
import type { AppWindow } from '../platform'

/** So long a page may take, which may have hung. */
const LEAVE_MS = 5000

/** Lets the pages put away what the person has not saved, before their windows close. */
export class Leaving {
  /** What notes that a page has done so, by the window of each that can. */
  private readonly pages = new Map<AppWindow, () => void>()

  constructor(ipc: Ipc, windows: () => AppWindow[]) {
    serve(
      ipc,
      LEAVING_CHANNELS,
      { from: windows },
      {
        hears: ({ window }) => void this.pages.set(window, () => {}),
        left: ({ window }) => this.pages.get(window)?.(),
      },
    )
  }

  isHeardBy(window: AppWindow): boolean {
    return this.pages.has(window)
  }

  /** Resolves when the page is done, at once for one that holds nothing. It is asked once. */
  async askPage(window: AppWindow): Promise<void> {
    if (!this.pages.has(window)) return
    const left = new Promise<void>((resolve) => {
      this.pages.set(window, resolve)
      window.on('closed', resolve) // a terminal tells the browser to end, too
      setTimeout(resolve, LEAVE_MS).unref()
    })
    push(window, LEAVING_CHANNELS, 'onLeave')
    await left
    this.pages.delete(window)
  }
}

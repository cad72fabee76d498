import { LEAVING_CHANNELS } from '@pelmoria/contract'
import { type Ipc, push, serve } from '../bridge/serve'
import type { AppWindow } from '../platform'

/** How long to wait for a page, which may hang. */
const LEAVE_MS = 5000

/** Asks pages to save their unsaved data before their windows close. */
export class Leaving {
  /** The windows whose page can be asked to save its data, each with the callback for when it has. */
  private readonly pages = new Map<AppWindow, () => void>()

  /** A page reports `hears` once it can be asked to save its data, and `left` when it has. */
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

  canAsk(window: AppWindow): boolean {
    return this.pages.has(window)
  }

  /**
   * Resolves when the page has saved its data, at the latest after `LEAVE_MS`; at once if the page cannot be asked.
   * Each page is asked only once.
   */
  async askPage(window: AppWindow): Promise<void> {
    if (!this.pages.has(window)) return
    const left = new Promise<void>((resolve) => {
      this.pages.set(window, resolve)
      window.on('closed', resolve) // the browser may be closing too, since Ctrl+C in a terminal also ends it
      setTimeout(resolve, LEAVE_MS).unref()
    })
    push(window, LEAVING_CHANNELS, 'onLeave')
    await left
    this.pages.delete(window)
  }
}

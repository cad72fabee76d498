import type { AppWindow } from '../platform'

/** The engine as the bridge sees it: method names and params come from a page, unchecked. */
export type EngineCaller = (method: string, params: object) => Promise<unknown>

/** What a page watches in the engine and must not go on watching once it is gone. */
interface Watches {
  office: number
  live: Set<string>
  /** Counts the documents that the window has shown. */
  document: number
}

const WATCH_METHODS = ['office.watch', 'office.unwatch', 'rooms.live.watch', 'rooms.live.unwatch']

/** Releases the watches of pages that go away without doing it themselves. */
export class WatchKeeper {
  private readonly pages = new Map<AppWindow, Watches>()

  constructor(private readonly call: EngineCaller) {}

  /** Follows one call of a page; run the answer once the engine has done it. */
  asked(page: AppWindow | null, method: string, params: object): () => void {
    if (!page || !WATCH_METHODS.includes(method)) return () => {}
    const watches = this.pages.get(page) ?? this.follow(page)
    const { document } = watches
    return () => {
      note(watches, method, params)
      // The page that asked went away while the engine answered.
      if (page.destroyed || watches.document !== document) this.release(watches)
    }
  }

  private follow(page: AppWindow): Watches {
    const watches: Watches = { office: 0, live: new Set(), document: 0 }
    this.pages.set(page, watches)
    page.on('reloaded', () => {
      watches.document++
      this.release(watches)
    })
    page.on('closed', () => {
      this.release(watches)
      this.pages.delete(page)
    })
    return watches
  }

  private release(watches: Watches): void {
    const calls = [
      ...Array.from({ length: watches.office }, () => this.call('office.unwatch', {})),
      ...Array.from(watches.live, (watch) => this.call('rooms.live.unwatch', { watch })),
    ]
    watches.office = 0
    watches.live.clear()
    for (const call of calls) call.catch(() => {}) // an engine that has stopped watches nothing either
  }
}

const note = (watches: Watches, method: string, params: object): void => {
  const watch = 'watch' in params && typeof params.watch === 'string' ? params.watch : null
  if (method === 'office.watch') watches.office++
  if (method === 'office.unwatch') watches.office = Math.max(0, watches.office - 1)
  if (method === 'rooms.live.watch' && watch !== null) watches.live.add(watch)
  if (method === 'rooms.live.unwatch' && watch !== null) watches.live.delete(watch)
}

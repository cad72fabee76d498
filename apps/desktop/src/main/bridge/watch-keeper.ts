import type { AppWindow, Sender } from '../platform'

/** The engine as the bridge sees it: method names and params come from a page, unchecked. */
export type EngineCaller = (method: string, params: object) => Promise<unknown>

/** The engine subscriptions of one document, which must end with the document. */
interface Watches {
  office: number
  live: Set<string>
  gone: boolean
}

const WATCH_METHODS = ['office.watch', 'office.unwatch', 'rooms.live.watch', 'rooms.live.unwatch']

/** Ends the engine subscriptions of a page that was closed or reloaded without unsubscribing. */
export const watchKeeper = (call: EngineCaller) => {
  const pages = new Map<AppWindow, Watches>()

  const release = (watches: Watches): void => {
    const calls = [
      ...Array.from({ length: watches.office }, () => call('office.unwatch', {})),
      ...Array.from(watches.live, (watch) => call('rooms.live.unwatch', { watch })),
    ]
    watches.office = 0
    watches.live.clear()
    for (const done of calls) done.catch(() => {}) // a stopped engine has no subscriptions
  }

  const trackPage = (page: AppWindow): Watches => {
    const watches: Watches = { office: 0, live: new Set(), gone: false }
    pages.set(page, watches)
    const endWatches = () => {
      for (const remove of unsubscribers) remove()
      pages.delete(page)
      watches.gone = true
      release(watches)
    }
    const unsubscribers = [page.on('reloaded', endWatches), page.on('closed', endWatches)]
    return watches
  }

  return {
    /**
     * Returns a function that records the subscription; run it once the engine call has succeeded. Call this before the
     * engine call, since the document may be gone when the answer comes.
     */
    beforeCall: ({ window }: Sender, method: string, params: object): (() => void) => {
      if (!WATCH_METHODS.includes(method)) return () => {}
      const watches = pages.get(window) ?? trackPage(window)
      return () => {
        recordWatch(watches, method, params)
        if (watches.gone) release(watches)
      }
    },
  }
}

const recordWatch = (watches: Watches, method: string, params: object): void => {
  const watch = 'watch' in params && typeof params.watch === 'string' ? params.watch : null
  if (method === 'office.watch') watches.office++
  if (method === 'office.unwatch') watches.office = Math.max(0, watches.office - 1)
  if (method === 'rooms.live.watch' && watch !== null) watches.live.add(watch)
  if (method === 'rooms.live.unwatch' && watch !== null) watches.live.delete(watch)
}

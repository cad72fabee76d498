import type { AppWindow } from '../../desktop-platform'
import type { NativeWindows } from '../../os/native-windows'
import type { WebViewOptions, WebViews } from '../../web-views'
import { BrowserWindow } from '../browser-window'
import type { ChromiumHost } from '../chromium-host'
import type { DevTools } from '../devtools'
import { catchDownloads } from './downloads'
import { EmbeddedSurfaces } from './embedded-surfaces'
import { setWindowPermissions } from './site-permissions'
import { SiteView } from './site-view'
import type { Placement, Popup, Surface, SurfaceEvents } from './surface'
import { openWindowSurface } from './window-surface'

interface WebViewsDeps {
  host: ChromiumHost
  screen: NativeWindows
  window(): AppWindow | null
  /** The application's own windows, since their pages can start downloads too. */
  windows: ReadonlySet<BrowserWindow>
  onWindow(run: (window: BrowserWindow) => void): void
  /** The folder for downloads that the person has not allowed yet. */
  waitingFolder: string
}

/** How long our page may take to report that it has the focus again. */
const FOCUS_REPORT_MS = 1000

/**
 * Creates views for websites. A view is an element of the host window's page or, where the browser cannot do that, a
 * window of its own.
 */
export function createWebViews(deps: WebViewsDeps, options: WebViewOptions): WebViews {
  const { host } = deps
  const views = new Set<SiteView>()
  const prepared = new WeakMap<DevTools, Promise<void>>()
  const watched = new WeakSet<AppWindow>()
  /** The views in the host window's current document. */
  let embedded: Promise<EmbeddedSurfaces | undefined> | undefined
  /** Tells for each surface whether it was lost with the host window's previous document. */
  const lossChecks = new Map<SurfaceEvents, () => boolean>()

  deps.onWindow((window) => {
    // Ignore a failure: the browser has ended.
    const interceptDownloads = () =>
      window.loaded.then(() => catchDownloadsOnce(host.devtools)).catch(() => {})
    void interceptDownloads()
    window.on('reloaded', interceptDownloads) // the browser may have been restarted
  })

  /** Starts to intercept downloads, once for each run of the browser. */
  function catchDownloadsOnce(devtools: DevTools): Promise<void> {
    const ready =
      prepared.get(devtools) ??
      catchDownloads(devtools.browser, deps.waitingFolder, (frameId, download) => {
        for (const page of views) {
          const found = page.findDownloadOrigin(frameId)
          if (found) return options.onDownload({ ...download, ...found, page })
        }
        const own = [...deps.windows].some(({ target }) => target?.id === frameId)
        options.onDownload({ ...download, page: null, origin: null, ...(own && { own }) })
      })
    prepared.set(devtools, ready)
    return ready
  }

  /** Replaces lost surfaces when the host window loads a new document, also after a restart of the browser. */
  function watchReloads(window: AppWindow): void {
    if (watched.has(window)) return
    watched.add(window)
    window.on('reloaded', () => {
      embedded = undefined
      for (const [events, isLost] of [...lossChecks]) {
        if (!isLost()) continue
        lossChecks.delete(events)
        events.lost()
      }
    })
  }

  async function embeddedIn(window: BrowserWindow): Promise<EmbeddedSurfaces | undefined> {
    await window.loaded
    const { target } = window
    if (!target) throw new Error('the main window is not open')
    return host.mode === 'plain'
      ? undefined
      : EmbeddedSurfaces.inPage(host.devtools, target.session, options.partition)
  }

  async function openSurface(
    events: SurfaceEvents,
    placement: () => Placement,
    popup?: Popup,
  ): Promise<Surface> {
    const window = deps.window()
    if (!(window instanceof BrowserWindow)) throw new Error('the main window is not open')
    const { devtools } = host
    watchReloads(window)
    let ownWindow = false
    // A view in its own window survives a reload of our page, but not the end of the browser.
    lossChecks.set(events, () => !ownWindow || devtools.closed)
    embedded ??= embeddedIn(window)
    const attempt = embedded
    attempt.catch(() => {
      if (attempt === embedded) embedded = undefined // the next view tries again
    })
    const [surfaces] = await Promise.all([attempt, catchDownloadsOnce(devtools)])
    ownWindow = !surfaces
    const surface = await ((surfaces && popup?.open(events)) ??
      surfaces?.open(events) ??
      openOwnWindow(window, events, placement, popup))
    return {
      ...surface,
      close: () => {
        lossChecks.delete(events)
        return surface.close()
      },
    }
  }

  async function openOwnWindow(
    main: AppWindow,
    events: SurfaceEvents,
    placement: () => Placement,
    popup?: Popup,
  ): Promise<Surface> {
    const { focused } = main
    await setWindowPermissions(host.browser)
    const surface = await (popup?.open(events) ?? openWindowSurface(deps, events))
    let focusReturnedAt = 0
    // A separate window takes the focus when it opens and when a key is sent to it. Give the focus back, so that what
    // the person types does not go to the site.
    const returnFocus = async () => {
      await main.focus()
      focusReturnedAt = Date.now()
    }
    if (placement().drawn && focused) await returnFocus()
    return {
      ...surface,
      withKeys: async (press) => {
        const hadFocus = main.focused || Date.now() - focusReturnedAt < FOCUS_REPORT_MS
        await surface.withKeys(press)
        if (hadFocus) await returnFocus()
      },
    }
  }

  function create(popup?: Popup): SiteView {
    const view = new SiteView(
      { openSurface, permit: options.permit, devtools: () => host.devtools, viewOf: create },
      popup,
    )
    views.add(view)
    view.on('gone', () => views.delete(view))
    return view
  }

  return { create: () => create() }
}

import { setTimeout as pause } from 'node:timers/promises'
import { originOf, type PageQuestion } from '@pelmoria/contract'
import type { Rect } from '../../desktop-platform'
import type {
  CaptureOptions,
  FrameHandle,
  KeyOptions,
  PageEvent,
  PageHandle,
  RunOptions,
  WebView,
  WebViewOptions,
} from '../../web-views'
import { type DevTools, FOR_EVER_MS } from '../devtools'
import { evaluate } from './evaluate'
import { keyNamed, pressKey } from './key-press'
import { keySite } from './key-site.js'
import { PageFrames } from './page-frames'
import { takePicture } from './page-picture'
import { PageStatus } from './page-status'
import { GUARD_WORLD, mayLeaveJs, POSTED_TO_JS, TYPED_AGO_JS } from './site-guard'
import type { Placement, Popup, Surface, SurfaceEvents } from './surface'

interface SiteViewDeps extends Pick<WebViewOptions, 'permit'> {
  openSurface(events: SurfaceEvents, placement: () => Placement, popup?: Popup): Promise<Surface>
  devtools(): DevTools
  viewOf(popup: Popup): WebView
}

const CLOSED = 'the tab has been closed'
const OTHER_SITE =
  'The key was not pressed: the page does not answer or has moved to another site, or the focus is in a frame of another site. Take a new browser_snapshot.'
/** How long a page may take to tell which site has its focus. The person's own keys wait meanwhile. */
const KEY_SITE_MS = 1000
/** The address of a web server on this PC. */
const LOCAL_ADDRESS = /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(?=[:/]|$)/i
/** How long a page may take to answer whether it may be left. Without an answer it is left. */
const LEAVE_MS = 3000
/**
 * How long a blank pop-up waits for its guard script before it is shown. The script takes longer only if the opener has
 * navigated the pop-up right away.
 */
const POPUP_GUARD_MS = 300

interface Connection {
  surface: Surface
  frames: PageFrames
}

/** A view and the handle of its page. The page is created on first use, so a blank tab costs nothing. */
export class SiteView implements WebView, PageHandle {
  readonly page: PageHandle = this
  destroyed = false
  private readonly status = new PageStatus()
  private connecting: Promise<Connection> | undefined
  private connection: Connection | undefined
  private rect: Rect | null = null
  private keptDrawn = false
  private wantsFocus = false
  /** The number of running screenshots and key presses, for which the page must be drawn. */
  private runningWhileDrawn = 0
  private keySentAt = 0
  /** Whether the application started the current navigation. Otherwise the page did. */
  private ownLoad = false
  private cacheOff = false
  /** The window for which the page is asking, during a "new-window" event. */
  private popupRequest: Popup | undefined
  private readonly popupId: string | undefined

  /** The page of a pop-up exists already, so it is connected right away. */
  constructor(
    private readonly deps: SiteViewDeps,
    private popup?: Popup,
  ) {
    if (!popup) return
    this.popupId = popup.id
    if (popup.blank) this.status.url = 'about:blank'
    else this.status.change({ loading: true })
    this.connect().catch(() => this.close())
  }

  get ownWindow(): boolean {
    return this.connection?.surface.ownWindow ?? false
  }

  place(rect: Rect | null): void {
    if (this.rect === rect) return
    this.rect = rect
    void this.show()
  }

  keepDrawn(on: boolean): void {
    if (this.keptDrawn === on) return
    this.keptDrawn = on
    void this.show()
  }

  raise(): void {
    this.ifConnected((surface) => surface.raise())
  }

  focus(): void {
    this.wantsFocus = true
    void this.show()
  }

  close(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.ifConnected((surface) => surface.close())
    this.disconnect()
    this.status.emit('gone')
  }

  readonly url = (): string => this.status.url
  readonly title = (): string => this.status.title
  readonly loading = (): boolean => this.status.loading
  readonly canGoBack = (): boolean => this.status.previous !== undefined
  readonly canGoForward = (): boolean => this.status.next !== undefined
  readonly question = (): PageQuestion | null => this.status.question

  site(): string | null {
    if (this.url() !== 'about:blank') return originOf(this.url())
    return this.connection?.frames.originOf(this.connection.surface.id) ?? null
  }

  async ready(): Promise<void> {
    await this.connect()
  }

  async load(url: string): Promise<void> {
    if (!this.connection && !this.destroyed) this.status.change({ loading: true })
    const { surface } = await this.connect()
    if (!(await this.mayLeave())) return this.status.change({ loading: false })
    this.setCache(surface, !LOCAL_ADDRESS.test(url))
    this.ownLoad = true
    await surface.session.send('Page.navigate', { url }, FOR_EVER_MS).catch((error: unknown) => {
      if (this.connection?.surface === surface) this.status.change({ loading: false })
      throw error
    })
    await this.untilEndOrDialog(this.status.settled())
  }

  back(): void {
    this.goTo(this.status.previous, -1)
  }

  forward(): void {
    this.goTo(this.status.next, 1)
  }

  reload(): void {
    if (this.status.url) this.ifConnected(async (surface) => (await this.mayLeave()) && surface.reload())
  }

  async mayClose(): Promise<boolean> {
    // While the next page loads, this one no longer answers, and the person has already agreed to leave it.
    return !this.connection || this.status.leaving || this.mayLeave()
  }

  async run<T>(code: string, { world, gesture }: RunOptions = {}): Promise<T> {
    const { surface, frames } = await this.connect()
    const uniqueContextId = world === undefined ? undefined : await frames.worldOf(world)
    return evaluate(surface.session, code, { uniqueContextId, userGesture: gesture })
  }

  async frames(): Promise<FrameHandle[]> {
    return this.connection?.frames.framesBelow() ?? []
  }

  capture(options: CaptureOptions = {}): Promise<Buffer | null> {
    return this.whileDrawn(({ session }) => takePicture(session, options))
  }

  async key(name: string, { site, signal }: KeyOptions = {}): Promise<void> {
    const key = keyNamed(name)
    await this.whileDrawn((surface) =>
      surface.withKeys(async () => {
        // The wait for the focus may have been long, and the page may have changed.
        signal?.throwIfAborted()
        if (site !== undefined && !(await this.sendsKeysTo(site))) throw new Error(OTHER_SITE)
        await this.untilEndOrDialog(pressKey(surface.session, key))
        this.keySentAt = Date.now()
      }),
    )
  }

  answer(yes: boolean, text?: string): void {
    this.ifConnected(({ session }) =>
      session.send('Page.handleJavaScriptDialog', { accept: yes, promptText: text }),
    )
  }

  takePopup(): WebView | null {
    const popup = this.takePopupRequest()
    return popup ? this.deps.viewOf(popup) : null
  }

  on(event: PageEvent, run: (url: string) => void): () => void {
    return this.status.events.add((happened, url) => happened === event && run(url))
  }

  /**
   * The origin that started a download in this frame; null if it was us or is unknown. Undefined if the frame is not in
   * this page.
   */
  findDownloadOrigin(frameId: string): { origin: string | null } | undefined {
    const { connection, ownLoad } = this
    // A pop-up's first address may be a file, whose download begins before the page is connected.
    if (!connection && frameId === this.popupId) return { origin: null }
    if (!connection?.frames.has(frameId)) return undefined
    this.ownLoad = false // the navigation has become a download
    return { origin: ownLoad ? null : connection.frames.originOf(frameId) }
  }

  /**
   * Switches the cache off for web servers on this PC. What is being developed there must always be current, and simple
   * servers send no cache headers.
   */
  private setCache({ session }: Surface, on: boolean): void {
    if (this.cacheOff === !on) return
    this.cacheOff = !on
    // The cache can be switched off only while the browser reports every request. Not awaited, since neither call
    // returns from a page that hangs.
    session.send(on ? 'Network.disable' : 'Network.enable', {}).catch(() => {})
    if (!on) session.send('Network.setCacheDisabled', { cacheDisabled: true }).catch(() => {})
  }

  private takePopupRequest(): Popup | undefined {
    const { popupRequest } = this
    this.popupRequest = undefined
    return popupRequest
  }

  private connect(): Promise<Connection> {
    if (this.destroyed) return Promise.reject(new Error(CLOSED))
    if (this.connecting) return this.connecting
    const connecting = this.open(() => this.connecting === connecting)
    this.connecting = connecting
    connecting.catch(() => this.connecting === connecting && this.disconnect()) // the next use tries again
    return connecting
  }

  private async open(isCurrent: () => boolean): Promise<Connection> {
    const events: SurfaceEvents = {
      newWindow: (url, popup) => {
        this.popupRequest = popup
        this.status.emit('new-window', url)
        this.takePopupRequest()?.refuse() // no listener has taken the pop-up
      },
      hasPosted: async (url) =>
        ((await this.connection?.frames.evaluateInAll<string>(GUARD_WORLD, POSTED_TO_JS)) ?? []).includes(
          url,
        ),
      // A "media" request is for the microphone: the browser has already refused the camera, and other sites'
      // microphone requests.
      permit: (kind, url) =>
        this.deps.permit(this, {
          kind,
          url: originOf(url) === originOf(this.url()) ? this.url() : url,
          mainFrame: originOf(url) === originOf(this.url()),
          mediaTypes: kind === 'media' ? ['audio'] : [],
        }),
      typedAgo: () => this.typedAgo(),
      closed: () => isCurrent() && this.close(),
      lost: () => isCurrent() && this.reopen(),
    }
    const { popup } = this
    this.popup = undefined
    const surface = await this.deps.openSurface(events, () => this.placement, popup)
    const { session } = surface
    const connection = {
      surface,
      frames: new PageFrames(this.deps.devtools(), surface, (step) => this[step]()),
    }
    session.on('Inspector.targetCrashed', events.closed)
    session.on('Page.frameRequestedNavigation', () => (this.ownLoad = false))
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === surface.id) this.ownLoad = false
    })
    try {
      const attached = connection.frames.attach(session, Boolean(popup))
      if (popup) {
        if (popup.blank) this.status.attach(surface)
        await Promise.race([attached, pause(popup.blank ? POPUP_GUARD_MS : 0)])
        await surface.show(this.placement)
      }
      await attached
      if (!isCurrent()) throw new Error(CLOSED)
    } catch (error) {
      surface.close().catch(() => {}) // already gone
      throw error
    }
    this.connection = connection
    if (!popup?.blank) this.status.attach(surface)
    if (popup) await this.status.reportLoadedPage()
    await this.show()
    return connection
  }

  /** Whether key presses would go to this site. Also false if the page hangs. */
  private async sendsKeysTo(site: string | null): Promise<boolean> {
    if (site === null) return originOf(this.url()) === null // a blank window has its opener's origin
    const answer = this.run<string | null>(`(${keySite})()`, { world: GUARD_WORLD })
    return (await Promise.race([answer, pause(KEY_SITE_MS)])) === site
  }

  private async typedAgo(): Promise<number> {
    const ages = (await this.connection?.frames.evaluateInAll<number>(GUARD_WORLD, TYPED_AGO_JS)) ?? []
    const age = Math.min(...ages)
    return Date.now() - age > this.keySentAt ? age : Number.POSITIVE_INFINITY // otherwise that key press was ours
  }

  /** Forgets the surface, whose page is gone. */
  private disconnect(): void {
    this.connection?.frames.clear()
    this.connecting = undefined
    this.connection = undefined
    this.cacheOff = false
    this.status.detach()
  }

  /** Opens the page again after its surface was lost. */
  private reopen(): void {
    this.disconnect()
    if (!this.status.url) return
    this.load(this.status.url).catch((error) =>
      console.error('[pelmoria] a tab was not loaded again:', error),
    )
  }

  /** Where the page is shown, and whether it is rendered even while hidden. */
  private get placement(): Placement {
    return { rect: this.rect, drawn: this.keptDrawn || this.runningWhileDrawn > 0 }
  }

  private async show(): Promise<void> {
    // This fails if the surface is gone. The next surface gets the new placement.
    await this.connection?.surface.show(this.placement).catch(() => {})
    if (!this.connection || !this.rect || !this.wantsFocus) return
    this.wantsFocus = false
    this.ifConnected((surface) => surface.focusIfFree())
  }

  private async whileDrawn<T>(run: (surface: Surface) => Promise<T>): Promise<T> {
    const { surface } = await this.connect()
    this.runningWhileDrawn++
    try {
      await this.show()
      return await run(surface)
    } finally {
      this.runningWhileDrawn--
      void this.show()
    }
  }

  /**
   * Resolves when `ended` does, or when the page opens a dialog: a key press or a load that opens one ends only with
   * the answer.
   */
  private untilEndOrDialog(ended: Promise<void>): Promise<void> {
    return new Promise((resolve, reject) => {
      const check = () => this.status.question && resolve()
      const stop = this.on('changed', check)
      ended.then(resolve, reject).finally(stop)
      check()
    })
  }

  private goTo(entryId: number | undefined, steps: -1 | 1): void {
    if (entryId === undefined) return
    this.ifConnected(
      async ({ session }) =>
        (await this.mayLeave(steps)) && session.send('Page.navigateToHistoryEntry', { entryId }),
    )
  }

  /**
   * Lets the page ask the person whether it may be left. A page that hangs, or asks again and again, cannot prevent it.
   */
  private async mayLeave(steps: -1 | 0 | 1 = 0): Promise<boolean> {
    if (this.status.question) this.answer(false)
    const answer = this.run<boolean>(mayLeaveJs(steps), { world: GUARD_WORLD }).catch(() => true)
    const inTime = await Promise.race([answer, pause(LEAVE_MS)])
    if (inTime !== undefined) return inTime
    if (this.status.question?.kind === 'beforeunload') return answer
    // An endless script would also block the next page, so stop it. A history step may stay in the same page, which may
    // just be busy.
    if (steps === 0) this.ifConnected(({ session }) => session.send('Runtime.terminateExecution'))
    return true
  }

  private ifConnected(run: (surface: Surface) => Promise<unknown>): void {
    if (this.connection) run(this.connection.surface).catch(() => {}) // the page is gone or has navigated
  }
}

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
import type { Look, Popup, Surface, SurfaceEvents } from './surface'

interface SiteViewDeps extends Pick<WebViewOptions, 'permit'> {
  openSurface(events: SurfaceEvents, look: () => Look, popup?: Popup): Promise<Surface>
  devtools(): DevTools
  viewOf(popup: Popup): WebView
}

const CLOSED = 'the tab has been closed'
const OTHER_SITE =
  'The key was not pressed: the page does not answer or has moved to another site, or the focus is in a frame of another site. Take a new browser_snapshot.'
/** The person's own keys wait meanwhile. */
const KEY_SITE_MS = 1000
/** A web server on this PC. */
const LOCAL_ADDRESS = /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(?=[:/]|$)/i
/** A page that has not said within this time whether it may be left is left. */
const LEAVE_MS = 3000
/** A blank pop-up takes its guard sooner, unless its page has sent it on at once. */
const POPUP_GUARD_MS = 300

interface Connection {
  surface: Surface
  frames: PageFrames
}

/** A view and the handle of its page. The page is made when it is first needed, so a blank tab costs nothing. */
export class SiteView implements WebView, PageHandle {
  readonly page: PageHandle = this
  destroyed = false
  private readonly status = new PageStatus()
  private connecting: Promise<Connection> | undefined
  private connection: Connection | undefined
  private rect: Rect | null = null
  private keptDrawn = false
  private awaitsKeys = false
  /** Pictures and keys under way. */
  private drawnFor = 0
  private pressedAt = 0
  /** The navigation under way is ours, and not the page's. */
  private ownLoad = false
  private cacheOff = false
  /** What the page asks for in the present "new-window". */
  private asked: Popup | undefined
  private readonly popupId: string | undefined

  /** A pop-up is there from the beginning. */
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
    this.ifThere((surface) => surface.raise())
  }

  focus(): void {
    this.awaitsKeys = true
    void this.show()
  }

  close(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.ifThere((surface) => surface.close())
    this.disconnect()
    this.status.tell('gone')
  }

  readonly url = (): string => this.status.url
  readonly title = (): string => this.status.title
  readonly loading = (): boolean => this.status.loading
  readonly canGoBack = (): boolean => this.status.previous !== undefined
  readonly canGoForward = (): boolean => this.status.next !== undefined
  readonly question = (): PageQuestion | null => this.status.question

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
    await this.untilQuestion(this.status.settled())
  }

  back(): void {
    this.goTo(this.status.previous, -1)
  }

  forward(): void {
    this.goTo(this.status.next, 1)
  }

  reload(): void {
    if (this.status.url) this.ifThere(async (surface) => (await this.mayLeave()) && surface.reload())
  }

  async mayClose(): Promise<boolean> {
    // Once the next page is on its way, the person has agreed to leave this one, which then answers nothing.
    return !this.connection || this.status.leaving || this.mayLeave()
  }

  async run<T>(code: string, { world, gesture }: RunOptions = {}): Promise<T> {
    const { surface, frames } = await this.connect()
    const uniqueContextId = world === undefined ? undefined : await frames.worldOf(world)
    return evaluate(surface.session, code, { uniqueContextId, userGesture: gesture })
  }

  async frames(): Promise<FrameHandle[]> {
    return this.connection?.frames.below() ?? []
  }

  capture(options: CaptureOptions = {}): Promise<Buffer | null> {
    return this.whileDrawn(({ session }) => takePicture(session, options))
  }

  async key(name: string, { site, signal }: KeyOptions = {}): Promise<void> {
    const key = keyNamed(name)
    await this.whileDrawn((surface) =>
      surface.withKeys(async () => {
        // It may have waited for the person, while the page went on.
        signal?.throwIfAborted()
        if (site !== undefined && !(await this.sendsKeysTo(site))) throw new Error(OTHER_SITE)
        await this.untilQuestion(pressKey(surface.session, key))
        this.pressedAt = Date.now()
      }),
    )
  }

  answer(yes: boolean, text?: string): void {
    this.ifThere(({ session }) =>
      session.send('Page.handleJavaScriptDialog', { accept: yes, promptText: text }),
    )
  }

  takePopup(): WebView | null {
    const popup = this.takeAsked()
    return popup ? this.deps.viewOf(popup) : null
  }

  on(event: PageEvent, run: (url: string) => void): () => void {
    return this.status.events.add((happened, url) => happened === event && run(url))
  }

  /** Who began a download in this frame; undefined when it is no frame of this page. */
  beganDownload(frameId: string): { origin: string | null } | undefined {
    const { connection, ownLoad } = this
    // A pop-up may get a file for its first page.
    if (!connection && frameId === this.popupId) return { origin: null }
    if (!connection?.frames.has(frameId)) return undefined
    this.ownLoad = false
    return { origin: ownLoad ? null : connection.frames.originOf(frameId) }
  }

  /** What is being made on this PC must show its newest files, of which simple web servers do not say how long they hold. */
  private setCache({ session }: Surface, on: boolean): void {
    if (this.cacheOff === !on) return
    this.cacheOff = !on
    // It works only while the browser also tells of every request. A page that stands still answers neither.
    session.send(on ? 'Network.disable' : 'Network.enable', {}).catch(() => {})
    if (!on) session.send('Network.setCacheDisabled', { cacheDisabled: true }).catch(() => {})
  }

  private takeAsked(): Popup | undefined {
    const { asked } = this
    this.asked = undefined
    return asked
  }

  private connect(): Promise<Connection> {
    if (this.destroyed) return Promise.reject(new Error(CLOSED))
    if (this.connecting) return this.connecting
    const connecting = this.open(() => this.connecting === connecting)
    this.connecting = connecting
    connecting.catch(() => this.connecting === connecting && this.disconnect()) // the next use tries again
    return connecting
  }

  private async open(current: () => boolean): Promise<Connection> {
    const events: SurfaceEvents = {
      newWindow: (url, popup) => {
        this.asked = popup
        this.status.tell('new-window', url)
        this.takeAsked()?.refuse()
      },
      hasPosted: async (url) =>
        ((await this.connection?.frames.inEach<string>(GUARD_WORLD, POSTED_TO_JS)) ?? []).includes(url),
      // The browser has refused the camera, and the microphone of other sites, before it asks us.
      permit: (kind, url) =>
        this.deps.permit(this, {
          kind,
          url: originOf(url) === originOf(this.url()) ? this.url() : url,
          mainFrame: originOf(url) === originOf(this.url()),
          mediaTypes: kind === 'media' ? ['audio'] : [],
        }),
      typedAgo: () => this.typedAgo(),
      closed: () => current() && this.close(),
      lost: () => current() && this.makeAnew(),
    }
    const { popup } = this
    this.popup = undefined
    const surface = await this.deps.openSurface(events, () => this.look, popup)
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
      const followed = connection.frames.follow(session, Boolean(popup))
      if (popup) {
        if (popup.blank) this.status.follow(surface)
        await Promise.race([followed, pause(popup.blank ? POPUP_GUARD_MS : 0)])
        await surface.show(this.look)
      }
      await followed
      if (!current()) throw new Error(CLOSED)
    } catch (error) {
      surface.close().catch(() => {}) // gone already
      throw error
    }
    this.connection = connection
    if (!popup?.blank) this.status.follow(surface)
    if (popup) await this.status.catchUp()
    await this.show()
    return connection
  }

  /** False also for a page that stands still. */
  private async sendsKeysTo(site: string | null): Promise<boolean> {
    if (site === null) return originOf(this.url()) === null // a blank window has the origin of its opener
    const answer = this.run<string | null>(`(${keySite})()`, { world: GUARD_WORLD })
    return (await Promise.race([answer, pause(KEY_SITE_MS)])) === site
  }

  private async typedAgo(): Promise<number> {
    const ages = (await this.connection?.frames.inEach<number>(GUARD_WORLD, TYPED_AGO_JS)) ?? []
    const age = Math.min(...ages)
    return Date.now() - age > this.pressedAt ? age : Number.POSITIVE_INFINITY // else that key was ours
  }

  private disconnect(): void {
    this.connection?.frames.clear()
    this.connecting = undefined
    this.connection = undefined
    this.cacheOff = false
    this.status.unfollow()
  }

  private makeAnew(): void {
    this.disconnect()
    if (!this.status.url) return
    this.load(this.status.url).catch((error) =>
      console.error('[pelmoria] a tab was not loaded again:', error),
    )
  }

  private get look(): Look {
    return { rect: this.rect, drawn: this.keptDrawn || this.drawnFor > 0 }
  }

  private async show(): Promise<void> {
    await this.connection?.surface.show(this.look).catch(() => {}) // gone, and its successor is told anew
    if (!this.connection || !this.rect || !this.awaitsKeys) return
    this.awaitsKeys = false
    this.ifThere((surface) => surface.focusIfFree())
  }

  private async whileDrawn<T>(run: (surface: Surface) => Promise<T>): Promise<T> {
    const { surface } = await this.connect()
    this.drawnFor++
    try {
      await this.show()
      return await run(surface)
    } finally {
      this.drawnFor--
      void this.show()
    }
  }

  /** A key or a load that makes the page ask something ends only with the answer. */
  private untilQuestion(ended: Promise<void>): Promise<void> {
    return new Promise((resolve, reject) => {
      const look = () => this.status.question && resolve()
      const stop = this.on('changed', look)
      ended.then(resolve, reject).finally(stop)
      look()
    })
  }

  private goTo(entryId: number | undefined, steps: -1 | 1): void {
    if (entryId === undefined) return
    this.ifThere(
      async ({ session }) =>
        (await this.mayLeave(steps)) && session.send('Page.navigateToHistoryEntry', { entryId }),
    )
  }

  /** Asks the person where the page wishes it. A page that stands still, or asks without end, cannot keep them. */
  private async mayLeave(steps: -1 | 0 | 1 = 0): Promise<boolean> {
    if (this.status.question) this.answer(false)
    const answer = this.run<boolean>(mayLeaveJs(steps), { world: GUARD_WORLD }).catch(() => true)
    const early = await Promise.race([answer, pause(LEAVE_MS)])
    if (early !== undefined) return early
    if (this.status.question?.kind === 'beforeunload') return answer
    // Its endless script would hold up the next page too. A step may end in the same page, which may just be busy.
    if (steps === 0) this.ifThere(({ session }) => session.send('Runtime.terminateExecution'))
    return true
  }

  private ifThere(run: (surface: Surface) => Promise<unknown>): void {
    if (this.connection) run(this.connection.surface).catch(() => {}) // the page has gone or moved on
  }
}

import {
  type BrowserState,
  hasWebScheme,
  isMeetCall,
  type LoginSaveOffer,
  toBrowserUrl,
} from '@pelmoria/contract'
import { bounded, TimedOut } from '@pelmoria/engine/basics'
import { type PageHandle, type Rect, rounded, type WebView } from '../platform'
import { VAULT_WORLD } from './page-scripts'
import { type StripTab, TabStrip } from './tab-strip'

const TABS_MAX = 12
/** How long a call waits for a page to load. The page goes on loading afterwards. */
const LOAD_MS = 15_000
/** How long a call waits for the browser to create the page of a new tab, before it waits for the page to load. */
const READY_MS = 40_000

interface BrowserHostDeps {
  createView(): WebView
  emit(state: BrowserState): void
  /** Called for each new tab before anything loads in it. */
  onTab?(key: string, page: PageHandle): void
  saveOffer?(key: string, frontPage: PageHandle): LoginSaveOffer | null | undefined
  micHeld?(page: PageHandle): boolean
}

/** The tabs of every conversation, which the person and the AI share. `key` is always a session key. */
export class BrowserHost {
  private readonly strips = new Map<string, TabStrip>()
  private readonly aiActiveKeys = new Set<string>()
  /** When the AI last acted in each conversation's browser. */
  private readonly aiAt = new Map<string, number>()
  private readonly downloads = new Set<Promise<unknown>>()
  private seq = 0
  private quitting = false

  constructor(private readonly deps: BrowserHostDeps) {}

  async open(key: string, address?: string): Promise<BrowserState> {
    await load(this.contents(key), address)
    return this.state(key)
  }

  /** Loads an address for the person, and gives the page the keyboard focus. */
  navigate(key: string, address: string): Promise<BrowserState> {
    this.stripOf(key).front.view.focus()
    return this.open(key, address)
  }

  /** Loads the address in the AI's tab, without bringing the tab to the front. */
  async aiNavigate(key: string, address: string): Promise<BrowserState> {
    if (toBrowserUrl(address)) await load(this.aiContents(key), address)
    return this.state(key)
  }

  /** If the conversation has `TABS_MAX` tabs already, the address loads in the opener's, the AI's or the front tab. */
  async newTab(
    key: string,
    address?: string,
    { ai = false, opener, popup }: { ai?: boolean; opener?: string; popup?: WebView | null } = {},
  ): Promise<BrowserState> {
    const before = this.strips.get(key)
    const full = before && before.tabs.length >= TABS_MAX
    const strip = full ? before : this.addTab(key, opener, popup)
    const tab = (full && strip.find(opener ?? (ai ? strip.ai : null))) || strip.front
    if (ai) strip.ai = tab.id
    this.show(key)
    await load(tab.view.page, address)
    return this.push(key)
  }

  selectTab(key: string, id: string, { ai = false }: { ai?: boolean } = {}): BrowserState | null {
    const strip = this.strips.get(key)
    const tab = strip?.find(id)
    if (!strip || !tab) return null
    strip.front = tab
    if (ai) strip.ai = id
    this.show(key)
    if (!ai) {
      tab.view.raise()
      tab.view.focus()
    }
    return this.push(key)
  }

  /** Closes a tab for the person. The page may ask first, for example about unsaved text. */
  async askToClose(key: string, id: string): Promise<BrowserState | null> {
    const page = this.strips.get(key)?.find(id)?.view.page
    if (page && !(await page.mayClose())) return this.state(key)
    const state = this.closeTab(key, id)
    this.focusFront(key)
    return state
  }

  /** Closes a tab. If it was the last one, a blank tab replaces it. */
  closeTab(key: string, id: string): BrowserState | null {
    const strip = this.strips.get(key)
    const tab = strip?.find(id)
    if (!strip || !tab) return null
    if (strip.tabs.length === 1) this.addTab(key)
    strip.remove(tab)
    tab.view.close()
    this.show(key)
    if (strip.front.id === tab.opener) strip.front.view.focus()
    return this.push(key)
  }

  /** Closes the empty window that a page has opened only to start a download. */
  closeIfEmpty(page: PageHandle): void {
    const key = this.keyOf(page) ?? ''
    const strip = this.strips.get(key)
    const tab = strip?.tabs.find(({ view }) => view.page === page)
    const opener = strip?.find(tab?.opener)
    if (!strip || !tab || !opener || page.url()) return
    if (strip.front === tab) strip.front = opener
    this.closeTab(key, tab.id)
  }

  /** Closes the browser of a conversation that was removed. */
  forget(key: string): void {
    const strip = this.strips.get(key)
    this.strips.delete(key)
    this.aiActiveKeys.delete(key)
    this.aiAt.delete(key)
    if (!strip) return
    for (const { view } of strip.tabs) view.close()
    this.push(key)
  }

  /** Gives the front page the keyboard focus, after the person pressed a button beside it. */
  focusFront(key: string): void {
    this.strips.get(key)?.front.view.focus()
  }

  back(key: string): void {
    this.focusFront(key)
    this.frontPage(key)?.back()
  }

  forward(key: string): void {
    this.focusFront(key)
    this.frontPage(key)?.forward()
  }

  reload(key: string): void {
    this.focusFront(key)
    this.frontPage(key)?.reload()
  }

  /** Answers a page's dialog, unless the dialog is already closed. */
  answer(key: string, id: number, yes: boolean, text?: string): void {
    const strip = this.strips.get(key)
    const tab = strip?.tabs.find(({ view }) => view.page.question()?.id === id)
    tab?.view.page.answer(yes, text)
    if (tab && tab === strip?.front) tab.view.focus()
  }

  setBounds(key: string, rect: Rect | null): void {
    const strip = this.strips.get(key)
    if (!strip) return
    strip.bounds = rect && rect.width >= 1 && rect.height >= 1 ? rounded(rect) : null
    this.show(key)
  }

  /** Hides all browsers until the page reports again where it shows them. */
  reset(): void {
    for (const key of this.strips.keys()) this.setBounds(key, null)
  }

  state(key: string): BrowserState {
    const strip = this.strips.get(key)
    const front = this.frontPage(key)
    const saveOffer = front && this.deps.saveOffer?.(key, front)
    const asking = [strip?.front, ...(strip?.tabs ?? [])].find((tab) => tab?.view.page.question())
    const question = asking?.view.page.question()
    return {
      sessionKey: key,
      tabs: (strip?.tabs ?? []).map(({ id, view }) => ({ id, ...pageState(view.page) })),
      activeTab: strip?.front.id ?? '',
      aiTab: strip?.ai ?? '',
      ...pageState(front),
      canGoBack: front?.canGoBack() ?? false,
      canGoForward: front?.canGoForward() ?? false,
      aiActive: this.aiActiveKeys.has(key),
      mic: this.holdsMic(key),
      ...(saveOffer && { saveOffer }),
      ...(strip?.front.view.ownWindow && { ownWindow: true }),
      ...(question && { question: { ...question, inFront: asking === strip?.front } }),
    }
  }

  /** Sends the state of an open browser again. */
  emitState(key: string): void {
    if (this.has(key)) this.push(key)
  }

  has(key: string): boolean {
    return this.strips.has(key)
  }

  /** The front tab's page. Makes a tab when there is none. */
  contents(key: string): PageHandle {
    return this.stripOf(key).front.view.page
  }

  /** The page of the AI's tab. If the AI has no tab, the front tab becomes its own. */
  aiContents(key: string): PageHandle {
    const { view } = this.stripOf(key).takeAiTab()
    this.show(key)
    return view.page
  }

  aiOrigin(key: string): string | null {
    return this.has(key) ? this.aiContents(key).site() : null
  }

  keyOf(page: PageHandle): string | null {
    return [...this.strips.keys()].find((key) => this.pages(key).includes(page)) ?? null
  }

  isFront(key: string, page: PageHandle): boolean {
    return this.frontPage(key) === page
  }

  /** Whether the page is on screen. */
  shown(key: string, page: PageHandle): boolean {
    const strip = this.strips.get(key)
    return strip?.front.view.page === page && (strip.bounds !== null || strip.front.view.ownWindow)
  }

  /** The size at which the conversation's pages are shown; null while its browser is not on screen. */
  pageSize(key: string): { width: number; height: number } | null {
    const bounds = this.strips.get(key)?.bounds
    return bounds ? { width: bounds.width, height: bounds.height } : null
  }

  /** Opens the rail's browser tab and widens the rail by `grow` pixels. */
  askRail(key: string, grow: number): void {
    this.stripOf(key) // creates the first tab if there is none
    this.deps.emit({ ...this.state(key), railGrow: Math.round(grow) })
  }

  setAi(key: string, on: boolean): void {
    if (on) this.aiAt.set(key, Date.now())
    if (on === this.aiActiveKeys.has(key)) return
    if (on) this.aiActiveKeys.add(key)
    else this.aiActiveKeys.delete(key)
    this.show(key)
    this.push(key)
  }

  /** Whether the AI has acted in this conversation's browser within the last `ms` milliseconds. */
  aiRecently(key: string, ms: number): boolean {
    return Date.now() - (this.aiAt.get(key) ?? Number.NEGATIVE_INFINITY) < ms
  }

  micKeys(): string[] {
    return [...this.strips.keys()].filter((key) => this.holdsMic(key))
  }

  /** Sends the new state when a page starts or stops using the microphone. */
  micChanged(page: PageHandle): void {
    const key = this.keyOf(page)
    if (key !== null) this.push(key)
  }

  /** Counts a download as running until `saving` settles. */
  trackDownload(saving: Promise<unknown>): void {
    const ended = () => this.downloads.delete(saving)
    this.downloads.add(saving)
    saving.then(ended, ended)
  }

  /** Whether a Google Meet call or a download is running, which a quit would cut off. */
  get working(): boolean {
    return this.downloads.size > 0 || this.meetTab() !== null
  }

  /** The Google Meet call that is on screen, else the one in the newest tab. */
  meetTab(): PageHandle | null {
    const calls = [...this.strips].flatMap(([key, { tabs }]) =>
      tabs
        .filter(({ view }) => isMeetCall(view.page.url()))
        .map(({ id, view: { page } }) => ({ page, number: +id.slice(1), shown: +this.shown(key, page) })),
    )
    return calls.sort((a, b) => b.shown - a.shown || b.number - a.number)[0]?.page ?? null
  }

  /** From now on, closed tabs are not replaced. The browser closes the pages itself when it ends. */
  shutdown(): void {
    this.quitting = true
    this.strips.clear()
  }

  private stripOf(key: string): TabStrip {
    return this.strips.get(key) ?? this.addTab(key)
  }

  /** Adds a new tab as the front tab, without showing it or sending the new state. */
  private addTab(key: string, opener?: string, popup?: WebView | null): TabStrip {
    if (this.quitting) throw new Error('the application is quitting')
    const view = popup ?? this.deps.createView()
    const tab: StripTab = { id: `t${++this.seq}`, view, opener, popup: Boolean(popup) }
    const { page } = tab.view
    for (const event of ['committed', 'within-document', 'changed'] as const) {
      page.on(event, () => this.emitState(key))
    }
    page.on('new-window', (url) => {
      const strip = this.strips.get(key)
      const isWebAddress = hasWebScheme(url)
      const blank = url === '' || url === 'about:blank'
      const popup = strip && strip.tabs.length < TABS_MAX && (isWebAddress || blank) ? page.takePopup() : null
      if (!strip || !(isWebAddress || popup)) return
      const ai = strip.ai === tab.id
      const byPerson = strip.front === tab && !(ai && this.aiActiveKeys.has(key))
      void this.newTab(key, popup ? '' : url, { ai, opener: tab.id, popup })
      if (byPerson) strip.front.view.focus()
    })
    if (popup) page.on('started', () => void this.raiseReusedPopup(key, tab))
    page.on('gone', () => this.closeTab(key, tab.id))
    this.deps.onTab?.(key, page)
    const strip = this.strips.get(key)?.add(tab) ?? new TabStrip(tab)
    this.strips.set(key, strip)
    return strip
  }

  /**
   * Called when a page loads something in a pop-up that it has opened earlier. Brings the pop-up's tab to the front if
   * somebody has just pressed something in that page.
   */
  private async raiseReusedPopup(key: string, tab: StripTab): Promise<void> {
    const strip = this.strips.get(key)
    const opener = strip?.find(tab.opener)
    if (!strip || !opener || strip.front !== opener) return
    const ai = this.aiActiveKeys.has(key) && strip.ai === opener.id
    const pressed =
      ai ||
      (await opener.view.page
        .run('navigator.userActivation.isActive', { world: VAULT_WORLD })
        .catch(() => false))
    if (pressed && strip.front === opener) this.selectTab(key, tab.id, { ai })
  }

  /** Places the front tab's view, and hides those of the other tabs. */
  private show(key: string): void {
    this.strips.get(key)?.placeViews(this.aiActiveKeys.has(key))
  }

  private push(key: string): BrowserState {
    const state = this.state(key)
    this.deps.emit(state)
    return state
  }

  private pages(key: string): PageHandle[] {
    return this.strips.get(key)?.tabs.map(({ view }) => view.page) ?? []
  }

  private frontPage(key: string): PageHandle | undefined {
    return this.strips.get(key)?.front.view.page
  }

  private holdsMic(key: string): boolean {
    return this.pages(key).some((page) => this.deps.micHeld?.(page))
  }
}

async function load(page: PageHandle, address = ''): Promise<void> {
  const url = toBrowserUrl(address)
  if (!url) return
  const loaded = page.load(url).catch((error: unknown) => {
    // Log the reason: after a failure the state shows the tab's address, but not why the tab stayed blank.
    if (!page.destroyed && !page.url()) console.error('[pelmoria] a tab got no page:', error)
  })
  if (await endsWithin(page.ready(), READY_MS)) await endsWithin(loaded, LOAD_MS)
  else console.error('[pelmoria] a tab got no page in time')
}

/** Resolves with whether `work` settled in time, successfully or not. */
const endsWithin = (work: Promise<void>, ms: number): Promise<boolean> =>
  bounded(work, { ms }).then(
    () => true,
    (error) => !(error instanceof TimedOut),
  )

const pageState = (page: PageHandle | undefined) => ({
  url: page?.url() ?? '',
  title: page?.title() ?? '',
  loading: page?.loading() ?? false,
})

import { setTimeout as pause } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { DevTools, Session } from './devtools'

export interface ArrivedPage {
  id: string
  session: Session
  /** Resolves when the page is closed, but not when the browser ends. */
  closed: Promise<void>
}

interface Opening {
  url: string
  /** The id of the window's tab, once the browser has told it. Only for windows of an installed app. */
  tab?: string
  arrived(page: ArrivedPage): void
}

const ARRIVES_WITHIN_MS = 30_000

/** The address that the browser opens when the person starts the installed app directly, for example from the Dock. */
const START_PAGE = /^isolated-app:\/\/[a-z2-7]+\/index\.html$/

/** The browser also reports embedded views as tabs. Their type is "other" at first, and then "webview". */
const EMBEDDED = ['other', 'webview']

/** Handles every new window of the browser: an expected one goes to its caller, a stray one is closed. */
export class WindowArrivals {
  private readonly openings = new Set<Opening>()
  /** The ids of new tabs whose page has not been passed on yet, by session. */
  private readonly newTabs = new Map<string, string>()
  /** The ids of tabs that have closed before that. */
  private readonly closedTabs = new Set<string>()
  /** The handlers of new windows, by the id of the page that opens them. */
  private readonly windowHandlers = new Map<string, (page: ArrivedPage) => boolean>()

  constructor(
    private readonly devtools: DevTools,
    private readonly onStarted: () => void,
  ) {
    const attach = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true }
    // A tab is reported before its page starts to load, which leaves time to prepare the page.
    devtools.browser.on('Target.attachedToTarget', (tab) => {
      if (tab.targetInfo.type !== 'tab') return // an embedded view, to which `EmbeddedSurfaces` attaches by itself
      this.newTabs.set(tab.sessionId, tab.targetInfo.targetId)
      const tabSession = devtools.session(tab.sessionId)
      tabSession.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        if (targetInfo.subtype === 'prerender') return
        const closed = new Promise<void>((resolve) => {
          tabSession.on('Target.detachedFromTarget', (gone) => gone.sessionId === sessionId && resolve())
        })
        const page = { id: targetInfo.targetId, session: devtools.session(sessionId), closed }
        // A page that another page opens is paused, and its opener with it, until this call.
        page.session.send('Runtime.runIfWaitingForDebugger').catch(() => {}) // already closed
        const passedOn = () => this.newTabs.delete(tab.sessionId)
        this.handleNewPage(page, targetInfo).then(passedOn, () => {}) // already closed
      })
      tabSession.send('Target.setAutoAttach', attach).catch(() => {}) // already closed
    })
    devtools.browser.on('Target.detachedFromTarget', ({ sessionId }) => {
      const id = this.newTabs.get(sessionId)
      if (!id) return
      this.newTabs.delete(sessionId)
      this.closedTabs.add(id)
      this.passOnClosed()
    })
    // Ignore the error: if the browser has ended, the later `Browser.getVersion` fails too.
    devtools.browser.send('Target.setAutoAttach', { ...attach, filter: [{ type: 'tab' }] }).catch(() => {})
  }

  /** Calls `open` and resolves with the page of the new window that has this address. */
  expect(url: string, open: () => Promise<unknown>): Promise<ArrivedPage> {
    return new Promise((resolve, reject) => {
      const opening: Opening = { url, arrived: resolve }
      const fail = (error: unknown) => this.openings.delete(opening) && reject(error)
      this.openings.add(opening)
      setTimeout(() => fail(new Error('the window did not come')), ARRIVES_WITHIN_MS).unref()
      open().then((opened) => {
        opening.tab = (opened as { targetId?: string } | undefined)?.targetId
        this.passOnClosed()
      }, fail)
    })
  }

  /** Passes every window that this page opens to `accept`, which returns whether it uses the window. */
  offerWindowsOf({ id, closed }: ArrivedPage, accept: (page: ArrivedPage) => boolean): void {
    this.windowHandlers.set(id, accept)
    void closed.then(() => this.windowHandlers.delete(id))
  }

  /** The window of an installed app has no address until its first document loads, so wait for that. */
  private async handleNewPage(page: ArrivedPage, info: Protocol.Target.TargetInfo): Promise<void> {
    const givenUpAt = performance.now() + ARRIVES_WITHIN_MS
    while (info.type === 'app' && !info.url && performance.now() < givenUpAt) {
      await pause(20)
      info = (await page.session.send('Target.getTargetInfo')).targetInfo
    }
    this.passOn(page, info)
  }

  /**
   * The person may close a window while it is blank and its address unknown. Whoever expects it then gets a page that
   * has closed.
   */
  private passOnClosed(): void {
    for (const { tab = '', url } of this.openings) {
      if (!this.closedTabs.delete(tab)) continue
      const page = { id: tab, session: this.devtools.session(tab), closed: Promise.resolve() }
      this.passOn(page, { url, type: 'app' })
    }
  }

  /**
   * Passes a window on to whoever expects it. Closes it if nobody does, unless it belongs to the browser itself, like
   * the print dialog.
   */
  private passOn(
    page: ArrivedPage,
    { url, type, openerId = '' }: { url: string; type: string; openerId?: string },
  ): void {
    const opening = [...this.openings].find((one) => one.url === url)
    if (opening) {
      this.openings.delete(opening)
      opening.arrived(page)
    } else if (this.windowHandlers.get(openerId)?.(page)) {
      // The opener's handler has used the window.
    } else if (!EMBEDDED.includes(type) && !/^devtools:|^chrome:\/\/print\/|\.top-chrome\//.test(url)) {
      this.devtools.browser.send('Target.closeTarget', { targetId: page.id }).catch(() => {}) // it has closed itself
      if (START_PAGE.test(url)) this.onStarted()
    }
  }
}

import { setTimeout as pause } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { DevTools, Session } from './devtools'

export interface ArrivedPage {
  id: string
  session: Session
  /** Resolves when the page has been closed, and not when the browser has gone. */
  closed: Promise<void>
}

interface Opening {
  url: string
  arrived(page: ArrivedPage): void
}

const ARRIVES_WITHIN_MS = 30_000

/** What the browser opens when the person starts the installed app by itself, from the Dock for example. */
const START_PAGE = /^isolated-app:\/\/[a-z2-7]+\/index\.html$/

/** A view inside a page counts as a tab too. It begins with the first type and gets the second. */
const EMBEDDED = ['other', 'webview']

/** Meets every window of the browser: an expected one is handed over, a stray one is closed. */
export class WindowArrivals {
  private readonly openings = new Set<Opening>()
  /** By the page that opens the windows. */
  private readonly takers = new Map<string, (page: ArrivedPage) => boolean>()

  constructor(
    private readonly devtools: DevTools,
    private readonly onStarted: () => void,
  ) {
    const attach = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true }
    // Tabs are there before their page begins to load, which leaves time to prepare it.
    devtools.browser.on('Target.attachedToTarget', (tab) => {
      if (tab.targetInfo.type !== 'tab') return // an embedded view, to which we attached ourselves
      const tabSession = devtools.session(tab.sessionId)
      tabSession.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        if (targetInfo.subtype === 'prerender') return
        const closed = new Promise<void>((resolve) => {
          tabSession.on('Target.detachedFromTarget', (gone) => gone.sessionId === sessionId && resolve())
        })
        const page = { id: targetInfo.targetId, session: devtools.session(sessionId), closed }
        // A page that another one opens stands still, and its opener with it, until it is told to go on.
        page.session.send('Runtime.runIfWaitingForDebugger').catch(() => {}) // closed again already
        this.meet(page, targetInfo).catch(() => {}) // closed again already
      })
      tabSession.send('Target.setAutoAttach', attach).catch(() => {}) // closed again already
    })
    // A browser that ends at once is met by the first question to it.
    devtools.browser.send('Target.setAutoAttach', { ...attach, filter: [{ type: 'tab' }] }).catch(() => {})
  }

  /** The page of the window that `open` makes for this address. */
  expect(url: string, open: () => Promise<unknown>): Promise<ArrivedPage> {
    return new Promise((resolve, reject) => {
      const opening: Opening = { url, arrived: resolve }
      const fail = (error: unknown) => this.openings.delete(opening) && reject(error)
      this.openings.add(opening)
      setTimeout(() => fail(new Error('the window did not come')), ARRIVES_WITHIN_MS).unref()
      open().catch(fail)
    })
  }

  /** Offers `take` every window that this page opens. */
  offerWindowsOf({ id, closed }: ArrivedPage, take: (page: ArrivedPage) => boolean): void {
    this.takers.set(id, take)
    void closed.then(() => this.takers.delete(id))
  }

  /** An installed app's window has no address for a moment before its first document. */
  private async meet(page: ArrivedPage, info: Protocol.Target.TargetInfo): Promise<void> {
    const givenUpAt = performance.now() + ARRIVES_WITHIN_MS
    while (info.type === 'app' && !info.url && performance.now() < givenUpAt) {
      await pause(20)
      info = (await page.session.send('Target.getTargetInfo')).targetInfo
    }
    this.sort(page, info)
  }

  /** Closes the windows that are neither ours nor the browser's own, such as its print dialog. */
  private sort(
    page: ArrivedPage,
    { url, type, openerId = '' }: { url: string; type: string; openerId?: string },
  ): void {
    const opening = [...this.openings].find((one) => one.url === url)
    if (opening) {
      this.openings.delete(opening)
      opening.arrived(page)
    } else if (this.takers.get(openerId)?.(page)) {
      // It has become a view.
    } else if (!EMBEDDED.includes(type) && !/^devtools:|^chrome:\/\/print\/|\.top-chrome\//.test(url)) {
      this.devtools.browser.send('Target.closeTarget', { targetId: page.id }).catch(() => {}) // closed itself
      if (START_PAGE.test(url)) this.onStarted()
    }
  }
}

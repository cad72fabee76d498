import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { findBrowser } from '../../../../../scripts/find-browser.mjs'
import { BrowserProcess } from './browser-process'
import type { Session } from './devtools'
import { appDescription, ensureInstalled, type InstalledApp, PAGE_HOST, readAppId } from './installed-app'
import { type MadeFile, type PageServer, startPageServer } from './page-server'
import { TEXTS } from './texts'

export interface PageTarget {
  id: string
  session: Session
  /** Resolves when the page has been closed, and not when the browser has gone. */
  closed: Promise<void>
}

interface HostOptions {
  app: InstalledApp
  /** The folder of built pages. */
  pages: string
  /** The browser's own folder. */
  profile: string
  env: NodeJS.ProcessEnv
  /** The browser ended without being asked: in good order when the person chose so in its menu, else by a crash. */
  onEnd(inGoodOrder: boolean): void
  /** Something in a page opened a window that is not ours. */
  onStray(url: string): void
}

interface Opening {
  url: string
  arrived(page: PageTarget): void
}

/** The browser program, the server of its pages, and the app that is installed in it. */
export class BrowserHost {
  /** The origin of the pages. */
  origin = ''
  /** Pages that are made here and do not lie in the folder. */
  readonly made: Map<string, MadeFile>
  private server: PageServer | undefined
  private process: BrowserProcess | undefined
  private readonly openings = new Set<Opening>()

  constructor(private readonly options: HostOptions) {
    this.made = appDescription(options.app)
  }

  /** The application's icon as a file, for programs that want a path. It is there once the browser has started. */
  get iconFile(): string {
    return path.join(this.options.profile, 'pelmoria-icon.png')
  }

  get browser(): Session {
    if (!this.process) throw new Error('the browser has not been started')
    return this.process.devtools.browser
  }

  async start(headless: boolean): Promise<void> {
    const { app, pages, profile, env } = this.options
    const program = findBrowser({ env })
    if (!program) throw new Error(TEXTS.noBrowser)
    const [id, server] = await Promise.all([
      readAppId(profile),
      // It listens before the browser starts, so that no other program can take the port and serve our pages.
      this.server ?? startPageServer({ host: PAGE_HOST, folder: pages, made: this.made }),
    ])
    this.origin = `isolated-app://${id}`
    writeFile(this.iconFile, app.icon).catch(() => {}) // notices do without
    this.server = server
    const started = new BrowserProcess({ program, profile, headless, port: server.port, env })
    this.process = started
    this.watchWindows(started.devtools.browser, (session) => started.devtools.session(session))
    try {
      await ensureInstalled(started.devtools.browser, this.origin)
    } catch (error) {
      await this.close()
      throw error
    }
    void started.ended.then((inGoodOrder) => {
      if (this.process === started) this.options.onEnd(inGoodOrder)
    })
  }

  /** Opens a window with this page. The connection to it is there before its document. */
  async launch(page: string): Promise<PageTarget> {
    const url = new URL(path.posix.join('/', page), `${this.origin}/`).href
    return new Promise((resolve, reject) => {
      const opening: Opening = { url, arrived: resolve }
      this.openings.add(opening)
      this.browser.send('PWA.launch', { manifestId: this.origin, url }).catch((error) => {
        this.openings.delete(opening)
        reject(error)
      })
    })
  }

  async close(): Promise<void> {
    const { process, server } = this
    this.process = undefined
    this.server = undefined
    await process?.close()
    await server?.close()
  }

  private watchWindows(browser: Session, session: (id: string) => Session): void {
    // Tabs are there before their page begins to load, which leaves time to prepare it.
    browser.on('Target.attachedToTarget', (tab) => {
      const tabSession = session(tab.sessionId)
      tabSession.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        if (targetInfo.subtype === 'prerender') return
        const closed = new Promise<void>((resolve) => {
          tabSession.on('Target.detachedFromTarget', (gone) => gone.sessionId === sessionId && resolve())
        })
        this.sort(browser, { id: targetInfo.targetId, session: session(sessionId), closed }, targetInfo.url)
      })
      tabSession
        .send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true })
        .catch(() => {}) // closed again already
    })
    browser
      .send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
        filter: [{ type: 'tab' }],
      })
      .catch(() => {}) // a browser that ends at once is met by the installation
  }

  private sort(browser: Session, page: PageTarget, url: string): void {
    for (const opening of this.openings) {
      if (opening.url !== url) continue
      this.openings.delete(opening)
      opening.arrived(page)
      return
    }
    if (url.startsWith('devtools:')) return
    browser.send('Target.closeTarget', { targetId: page.id }).catch(() => {}) // closed itself
    this.options.onStray(url)
  }
}

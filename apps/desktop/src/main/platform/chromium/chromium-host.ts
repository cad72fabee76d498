import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { findBrowser } from '../../../../../../scripts/find-browser.mjs'
import { type Display, PlatformUnavailable, type ProcessGone } from '../desktop-platform'
import { hideMenuEntry } from '../os/menu-entry'
import { TEXTS } from '../texts'
import { type BrowserOptions, BrowserProcess } from './browser-process'
import type { Session } from './devtools'
import {
  type AppKind,
  appDescription,
  ensureInstalled,
  type InstalledApp,
  PAGE_HOSTS,
  readAppId,
} from './installed-app'
import { type MadeFile, type PageServer, startPageServer } from './page-server'
import { watchProcesses } from './process-watch'
import { serveSandboxPages } from './sandbox-pages'
import { readDisplays } from './screen-infos'

export interface PageTarget {
  id: string
  session: Session
  url: string
  /** Only documents of this origin are ours. */
  origin: string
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
  onProcessGone(process: ProcessGone): void
}

interface Opening {
  url: string
  arrived(page: Attached): void
}

type Attached = Omit<PageTarget, 'url' | 'origin'>

/**
 * How the browser ends when another one has its folder, with and without windows. That can only be the one of our
 * last start, which is about to end as well.
 */
const LEFT_TO_ANOTHER: (number | null)[] = [0, 21]

/** What the browser writes when a display is named but does not answer. */
const DISPLAY_UNREACHABLE = /Missing X server|Failed to connect to Wayland display/

/** The browser program, the server of its pages, and the app that is installed in it. */
export class ChromiumHost {
  /** Pages that are made here and do not lie in the folder. */
  readonly made: Map<string, MadeFile>
  private server: PageServer | undefined
  private process: BrowserProcess | undefined
  private origin = ''
  private framelessOrigin: Promise<string> | undefined
  private readonly pages = new Set<Session>()
  private readonly openings = new Set<Opening>()

  constructor(private readonly options: HostOptions) {
    this.made = appDescription(options.app, 'framed')
  }

  /** The application's icon as a file, for programs that want a path. It is there once the browser has started. */
  get iconFile(): string {
    return path.join(this.options.profile, 'pelmoria-icon.png')
  }

  get browser(): Session {
    return this.running.devtools.browser
  }

  private get running(): BrowserProcess {
    if (!this.process) throw new Error('the browser has not been started')
    return this.process
  }

  get processId(): number {
    return this.process?.id ?? 0
  }

  async start(headless: boolean): Promise<void> {
    const { app, pages, profile, env } = this.options
    const program = findBrowser({ env })
    if (!program) throw new PlatformUnavailable(TEXTS.noBrowser)
    if (!headless && process.platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY) {
      throw new PlatformUnavailable(TEXTS.noDisplay)
    }
    const hosts = new Map([
      [PAGE_HOSTS.framed, this.made],
      [PAGE_HOSTS.frameless, appDescription(app, 'frameless')],
    ])
    this.pages.clear()
    this.framelessOrigin = undefined
    const [id, server] = await Promise.all([
      readAppId(profile, 'framed'),
      // It listens before the browser starts, so that no other program can take the port and serve our pages.
      this.server ?? startPageServer({ folder: pages, hosts }),
    ])
    this.origin = `isolated-app://${id}`
    writeFile(this.iconFile, app.icon).catch(() => {}) // notices do without
    this.server = server
    const started = await this.bringUp({ program, profile, headless, port: server.port, env })
    this.process = started
    watchProcesses(this.browser, started.ended, this.options.onProcessGone)
    void started.ended.then((code) => {
      if (this.process !== started) return
      if (code !== 0)
        this.options.onProcessGone({
          name: 'browser',
          reason: code === null ? 'killed' : 'crashed',
          exitCode: code,
        })
      this.options.onEnd(code === 0)
    })
  }

  private async bringUp(options: BrowserOptions): Promise<BrowserProcess> {
    const limit = Date.now() + 10_000
    for (;;) {
      const browser = new BrowserProcess(options)
      const { devtools } = browser
      this.watchWindows(devtools.browser, (session) => devtools.session(session))
      try {
        const installed = await ensureInstalled(devtools.browser, this.origin, 'framed')
        if (installed) void hideMenuEntry(options.profile, options.env)
        return browser
      } catch (error) {
        if (!devtools.closed) {
          await browser.close()
          throw error
        }
      }
      const code = await browser.ended
      if (DISPLAY_UNREACHABLE.test(browser.complaint)) throw new PlatformUnavailable(TEXTS.noDisplay)
      if (!LEFT_TO_ANOTHER.includes(code)) throw new Error(`${TEXTS.browserEnded}\n${browser.complaint}`)
      if (Date.now() > limit) throw new Error(TEXTS.browserBusy)
      await pause(200)
    }
  }

  /** Opens a window with this page. The connection to it is there before its document. */
  async launch(page: string, frameless: boolean): Promise<PageTarget> {
    const origin = frameless ? await this.framelessApp() : this.origin
    const url = new URL(path.posix.join('/', page), `${origin}/`).href
    const target = await new Promise<Attached>((resolve, reject) => {
      const opening: Opening = { url, arrived: resolve }
      this.openings.add(opening)
      this.browser.send('PWA.launch', { manifestId: origin, url }).catch((error) => {
        this.openings.delete(opening)
        reject(error)
      })
    })
    serveSandboxPages(target.session, this.options.pages).catch(() => {}) // closed again already
    this.pages.add(target.session)
    void target.closed.then(() => this.pages.delete(target.session))
    return { ...target, url, origin }
  }

  displays(): Promise<Display[]> {
    const [page = this.browser] = this.pages
    return readDisplays(page)
  }

  /** Installed when its first window is needed. */
  private framelessApp(): Promise<string> {
    const { profile, env } = this.options
    const kind: AppKind = 'frameless'
    this.framelessOrigin ??= readAppId(profile, kind).then(async (id) => {
      const origin = `isolated-app://${id}`
      if (await ensureInstalled(this.browser, origin, kind)) void hideMenuEntry(profile, env)
      return origin
    })
    return this.framelessOrigin
  }

  async close(): Promise<void> {
    const { process, server } = this
    this.process = undefined
    this.server = undefined
    await process?.close()
    await server?.close()
  }

  private watchWindows(browser: Session, session: (id: string) => Session): void {
    const attach = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true }
    // Tabs are there before their page begins to load, which leaves time to prepare it.
    browser.on('Target.attachedToTarget', (tab) => {
      const tabSession = session(tab.sessionId)
      tabSession.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        if (targetInfo.subtype === 'prerender') return
        const closed = new Promise<void>((resolve) => {
          tabSession.on('Target.detachedFromTarget', (gone) => gone.sessionId === sessionId && resolve())
        })
        const page = { id: targetInfo.targetId, session: session(sessionId), closed }
        // A page that another one opens stands still, and its opener with it, until it is told to go on.
        page.session.send('Runtime.runIfWaitingForDebugger').catch(() => {}) // closed again already
        this.sort(browser, page, targetInfo.url)
      })
      tabSession.send('Target.setAutoAttach', attach).catch(() => {}) // closed again already
    })
    // A browser that ends at once is met by the installation.
    browser.send('Target.setAutoAttach', { ...attach, filter: [{ type: 'tab' }] }).catch(() => {})
  }

  /** Closes the windows that are neither ours nor the browser's own tools. */
  private sort(browser: Session, page: Attached, url: string): void {
    const opening = [...this.openings].find((one) => one.url === url)
    if (opening) {
      this.openings.delete(opening)
      opening.arrived(page)
    } else if (!/^devtools:|\.top-chrome\//.test(url)) {
      browser.send('Target.closeTarget', { targetId: page.id }).catch(() => {}) // closed itself
    }
  }
}

import { rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import {
  type DesktopPlatform,
  type Display,
  PlatformUnavailable,
  type ProcessGone,
} from '../desktop-platform'
import { hideMenuEntry } from '../os/menu-entry'
import { TEXTS } from '../texts'
import type { BrowserLauncher } from './browser-launcher'
import type { BrowserProcess } from './browser-process'
import type { DevTools, Session } from './devtools'
import {
  appDescription,
  ensureInstalled,
  grantPermissions,
  type InstalledApp,
  isInstalled,
  readAppId,
} from './installed-app'
import { endLeftoverBrowser, saveBrowserId } from './leftover-browser'
import { MissedStarts } from './missed-starts'
import { OneTimeTexts } from './one-time-texts'
import { type AppKind, PAGE_HOSTS } from './page-hosts'
import type { MadeFile } from './page-server'
import { PageStorage } from './page-storage'
import { watchProcesses } from './process-watch'
import { serveSandboxPages } from './sandbox-pages'
import { readDisplays } from './screen-infos'
import { type ArrivedPage, WindowArrivals } from './window-arrivals'

export interface PageTarget extends ArrivedPage {
  url: string
  /** A document of any other origin is not one of our pages. */
  origin: string
  frameless: boolean
}

interface HostOptions {
  app: InstalledApp
  /** The folder of built pages. */
  pages: string
  connectOrigin?: string
  launcher: BrowserLauncher
  env: NodeJS.ProcessEnv
  /**
   * The browser ended by itself. `inGoodOrder` is true when the person chose to quit or uninstall in its menu, and
   * false after a crash.
   */
  onEnd(inGoodOrder: boolean): void
  onProcessGone(process: ProcessGone): void
  /** The person started the installed app although the application is already running. */
  onStarted(): void
}

/** One run of the browser program. */
interface Running {
  process: BrowserProcess
  arrivals: WindowArrivals
  missedStarts: MissedStarts
  storage: PageStorage
  /** The origins of the apps, each installed on first use. */
  apps: Partial<Record<AppKind, Promise<string>>>
  pages: Set<Session>
}

const PLAIN_ORIGIN = `http://${PAGE_HOSTS.framed}`

/**
 * Time limit for the installed app's first page. A browser that has lost the app shows a blank window without any
 * error.
 */
const FIRST_PAGE_MS = 20_000

/**
 * Exit codes of a browser that finds its profile in use: 0 with windows, 21 without. Only the browser of our last start
 * can be using it, and that one is about to end.
 */
const PROFILE_IN_USE: (number | null)[] = [0, 21]

/** What the browser writes when the display in the environment does not answer. */
const DISPLAY_UNREACHABLE = /Missing X server|Failed to connect to Wayland display/

/**
 * The browser program and the server of its pages. Windows belong to an app that is installed in the browser. Where
 * that does not work, they are ordinary app windows.
 */
export class ChromiumHost {
  mode: DesktopPlatform['mode'] = 'isolated'
  /** Generated files, served in addition to those in the folder. */
  readonly generatedFiles: Map<string, MadeFile>
  readonly oneTime = new OneTimeTexts()
  private current: Running | undefined
  private headless = false
  /** Whether the installed app works: one of its windows has shown its page. */
  private proven = false
  /** How many windows have closed. */
  private closedWindows = 0
  /** The page of an ordinary window is served only after this resolves. */
  private prepared: Promise<unknown> = Promise.resolve()
  private uninstalled = false
  private closed = false

  constructor(private readonly options: HostOptions) {
    const { app, pages, connectOrigin, launcher } = options
    this.generatedFiles = appDescription(app, 'framed')
    launcher.serve({
      folder: pages,
      hosts: new Map([
        [PAGE_HOSTS.framed, this.generatedFiles],
        [PAGE_HOSTS.frameless, appDescription(app, 'frameless')],
      ]),
      oneTime: this.oneTime,
      connectOrigin,
      beforePage: () => this.prepared,
    })
  }

  /** The path of the application's icon, for programs that need a file. It exists once the browser has started. */
  get iconFile(): string {
    return path.join(this.options.launcher.profile, 'pelmoria-icon.png')
  }

  get devtools(): DevTools {
    return this.running.process.devtools
  }

  get browser(): Session {
    return this.devtools.browser
  }

  get processId(): number {
    return this.current?.process.id ?? 0
  }

  async processIds(): Promise<number[]> {
    if (!this.current) return []
    const { processInfo } = await this.browser.send('SystemInfo.getProcessInfo')
    return [this.processId, ...processInfo.map(({ id }) => id)]
  }

  private get running(): Running {
    if (!this.current) throw new Error('the browser has not been started')
    return this.current
  }

  async start(headless: boolean): Promise<void> {
    this.headless = headless
    const running = await this.launchBrowser()
    if (this.closed) return running.process.close()
    this.current = running
    writeFile(this.iconFile, this.options.app.icon).catch(() => {}) // notices then have no icon
    this.watchForEnd(running)

    grantPermissions(this.browser, PLAIN_ORIGIN)
    if (running.missedStarts.tooMany) this.mode = 'plain'
    if (this.mode === 'isolated') await this.originOf('framed').catch((error) => this.fallBack(error))
  }

  /** Retries while the browser of the previous start still uses the profile. After 3 seconds that browser is killed. */
  private async launchBrowser(): Promise<Running> {
    const { launcher, onStarted } = this.options
    const { profile } = launcher
    const limit = Date.now() + 30_000 // on a busy PC each attempt takes seconds
    const leftoverLimit = Date.now() + 3000
    for (;;) {
      const browser = await launcher.launch(this.headless)
      const { devtools } = browser
      const arrivals = new WindowArrivals(devtools, onStarted)
      try {
        const { product } = await devtools.browser.send('Browser.getVersion')
        void saveBrowserId(profile, browser.id)
        const [missedStarts, storage] = await Promise.all([
          MissedStarts.read(profile, product),
          PageStorage.read(profile),
        ])
        return { process: browser, arrivals, missedStarts, storage, apps: {}, pages: new Set() }
      } catch (error) {
        if (!devtools.closed) {
          await browser.close()
          throw error
        }
      }
      const code = await browser.ended
      if (DISPLAY_UNREACHABLE.test(browser.lastOutput)) throw new PlatformUnavailable(TEXTS.noDisplay)
      if (!PROFILE_IN_USE.includes(code)) throw new Error(`${TEXTS.browserEnded}\n${browser.lastOutput}`)
      const ended = Date.now() > leftoverLimit && (await endLeftoverBrowser(profile))
      if (!ended && Date.now() > limit) throw new Error(TEXTS.browserBusy)
      await pause(200)
    }
  }

  private watchForEnd(running: Running): void {
    const { onProcessGone, onEnd } = this.options
    const { devtools, ended } = running.process
    watchProcesses(devtools.browser, ended, onProcessGone)
    void ended.then((exitCode) => {
      if (this.current !== running) return
      if (exitCode !== 0)
        onProcessGone({ name: 'browser', reason: exitCode === null ? 'killed' : 'crashed', exitCode })
      onEnd(exitCode === 0)
    })
  }

  /**
   * Runs `open`, which opens a window; `arrived` resolves when its page has loaded. The first window tests the
   * installed app: if its page does not load, `open` runs again for an ordinary app window. A window that was closed
   * before that says nothing about the app, and stays closed.
   */
  async withFallback(open: () => Promise<{ arrived: Promise<void> }>): Promise<void> {
    if (this.mode === 'isolated' && !this.proven) {
      const { running, closedWindows } = this
      const timeout = pause(FIRST_PAGE_MS, undefined, { ref: false }).then(() => {
        throw new Error('its first page did not come in time')
      })
      try {
        await Promise.race([open().then(({ arrived }) => arrived), timeout])
        this.proven = true
        return void running.missedStarts.record(false)
      } catch (error) {
        if (this.current !== running) throw error
        if (this.closedWindows > closedWindows) return
        await running.missedStarts.record(true)
        await this.fallBack(error, true)
      }
    }
    await open()
  }

  /** Switches to ordinary app windows. A browser that did not answer may hang in other ways too, so it is restarted. */
  private async fallBack(cause: unknown, restart = String(cause).includes('no answer')): Promise<void> {
    const { process } = this.running
    if (process.devtools.closed) throw cause
    console.warn(`[pelmoria] ordinary app windows are used, since the installed app failed: ${cause}`)
    this.mode = 'plain'
    if (!restart) return
    this.current = undefined
    await process.close()
    if (!this.closed) await this.start(this.headless)
  }

  /** Opens a window with this page. Resolves before the page's document loads. */
  async launch(page: string, floating: boolean): Promise<PageTarget> {
    const { browser, mode } = this
    const { process, arrivals, pages, storage } = this.running
    // If the frameless app cannot be installed, use a window with a frame.
    const frameless =
      floating && mode === 'isolated' && (await this.originOf('frameless').then(Boolean, () => false))
    const origin = mode === 'plain' ? PLAIN_ORIGIN : await this.originOf(frameless ? 'frameless' : 'framed')
    const url = new URL(path.posix.join('/', page), `${origin}/`).href
    const arrival = arrivals.expect(url, () => {
      if (mode === 'plain') return process.openAppWindow(url)
      // Create the target in the background, or the new window takes the focus from what the person is typing in.
      if (frameless) return browser.send('Target.createTarget', { url, newWindow: true, background: true })
      return browser.send('PWA.launch', { manifestId: origin, url })
    })
    // Serve the page of an ordinary window only once our script is installed. The caller sends the script right away,
    // and the browser has processed it once it answers `getVersion`, which is sent later.
    if (mode === 'plain')
      this.prepared = arrival
        .then(() => pause(0))
        .then(() => browser.send('Browser.getVersion'))
        .catch(() => {}) // the error is thrown at `await arrival`
    const target = await arrival
    if (mode !== this.mode) throw new Error('the window came too late')
    if (!frameless) storage.follow(target, origin) // the small app's storage holds nothing of the person's
    const { pages: folder } = this.options
    // Fails only if the window is already closed.
    serveSandboxPages(process.devtools, target.session, folder).catch(() => {})
    pages.add(target.session)
    void target.closed.then(() => {
      pages.delete(target.session)
      this.closedWindows++
    })
    return { ...target, url, origin, frameless }
  }

  /** Opens an ordinary app window even if the installed app is in use, for a page that gets no script of ours. */
  openPlainWindow(page: string): Promise<ArrivedPage> {
    const { process, arrivals } = this.running
    const url = `${PLAIN_ORIGIN}/${page}`
    return arrivals.expect(url, () => process.openAppWindow(url))
  }

  /** Passes every window that this page opens to `accept`, which returns whether it uses the window. */
  offerWindowsOf(page: ArrivedPage, accept: (page: ArrivedPage) => boolean): void {
    this.running.arrivals.offerWindowsOf(page, accept)
  }

  /**
   * Called when a window has closed by itself. "Uninstall" in the browser's menu closes the windows without asking; the
   * application then quits. Resolves with whether that happened.
   */
  async endIfUninstalled({ origin, frameless }: PageTarget): Promise<boolean> {
    if (this.mode === 'plain' || frameless || !this.current) return false
    if (await isInstalled(this.browser, origin).catch(() => true)) return false // the browser is ending
    this.uninstalled = true
    this.options.onEnd(true)
    return true
  }

  async displays(): Promise<Display[]> {
    const [page = this.browser] = this.running.pages
    return readDisplays(page)
  }

  /** The origin of the app. Installs the app on its first use. */
  private originOf(kind: AppKind): Promise<string> {
    const { env, launcher } = this.options
    const { profile } = launcher
    const { browser, running } = this
    running.apps[kind] ??= readAppId(profile, kind).then(async (id) => {
      const origin = `isolated-app://${id}`
      grantPermissions(browser, origin)
      if (await ensureInstalled(browser, origin, kind)) void hideMenuEntry(profile, env)
      return origin
    })
    return running.apps[kind]
  }

  async close(): Promise<void> {
    const { current } = this
    const { launcher } = this.options
    this.closed = true
    this.current = undefined
    await current?.storage.save()
    await current?.process.close()
    await launcher.closeServer()
    // The browser has deleted only the app's storage. Delete the rest of the profile too, or the next installation
    // would hang.
    if (this.uninstalled) await rm(launcher.profile, { recursive: true, force: true, maxRetries: 5 })
  }
}

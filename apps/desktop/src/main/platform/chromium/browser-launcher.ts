import { findBrowser } from '../../../../../../scripts/find-browser.mjs'
import { PlatformUnavailable } from '../desktop-platform'
import { TEXTS } from '../texts'
import { BrowserProcess } from './browser-process'
import { removeForeignLock } from './leftover-browser'
import { type PageServer, type ServedPages, startPageServer } from './page-server'

/** Starts browsers with one profile, and the server of their pages. */
export class BrowserLauncher {
  /** Sets what the page server serves. Earlier requests wait for it. */
  serve: (pages: ServedPages) => void = () => {}
  private readonly pages = new Promise<ServedPages>((resolve) => {
    this.serve = resolve
  })
  private server: PageServer | undefined
  /** The browser that the next `launch` returns. */
  private early: Promise<BrowserProcess> | undefined

  constructor(
    /** The folder of the browser profile. */
    readonly profile: string,
    private readonly env: NodeJS.ProcessEnv,
  ) {}

  /** Starts the browser early. The next `launch` returns it, or throws its error. */
  async launchEarly(headless: boolean): Promise<void> {
    this.early = this.launch(headless)
    await this.early.catch(() => {})
  }

  async launch(headless: boolean): Promise<BrowserProcess> {
    const { early, env, profile } = this
    this.early = undefined
    if (early) return early
    const program = findBrowser({ env })
    if (!program) throw new PlatformUnavailable(TEXTS.noBrowser)
    if (!headless && process.platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY) {
      throw new PlatformUnavailable(TEXTS.noDisplay)
    }
    // The server listens before the browser starts, so that no other program can take the port and serve our pages.
    this.server ??= await startPageServer(this.pages)
    await removeForeignLock(profile)
    return new BrowserProcess({ program, profile, headless, port: this.server.port, env })
  }

  async closeServer(): Promise<void> {
    await this.server?.close()
  }
}

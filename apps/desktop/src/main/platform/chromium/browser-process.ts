import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import { DevTools } from './devtools'
import { PAGE_HOSTS } from './installed-app'

export interface BrowserOptions {
  program: string
  profile: string
  headless: boolean
  /** Where the page server listens. */
  port: number
  env: NodeJS.ProcessEnv
  /** Beside the usual ones. */
  flags?: readonly string[]
}

/** What we have no use for. Nothing here protects the person. */
export const UNUSED_FEATURES = [
  // Pages for the address bar. Each unseen window that draws for us would load them, in two processes of their own.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  // Requests to the browser's maker at each start.
  'AimEnabled',
  'PreconnectToSearch',
]

const FEATURES = [
  'IsolatedWebApps',
  'IsolatedWebAppDevMode',
  // Keeps a script in a frame from taking the focus, and with it the keys meant for the message box.
  'BlockingFocusWithoutUserActivation',
  // Asks for the person's accounts only where somebody has signed in.
  'SkipListAccountsWithoutGaiaCookies',
  // Gives each sandboxed frame a process of its own, so that one with an endless loop does not stop the others.
  'IsolateSandboxedIframes:grouping/per-document',
]

/** The running browser program. It ends with this process, whose end closes the pipes. */
export class BrowserProcess {
  readonly devtools: DevTools
  /** Resolves with the exit code, or null after a signal. */
  readonly ended: Promise<number | null>
  private readonly child: ChildProcess
  private lastWords = ''

  constructor(private readonly options: BrowserOptions) {
    this.child = spawn(options.program, browserFlags(options), {
      env: inKorean(options.env),
      // Its own process group: Ctrl+C in the terminal must reach only this process, which then closes the browser.
      detached: process.platform !== 'win32',
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    })
    const { stdio, stderr } = this.child
    this.devtools = new DevTools(stdio[3] as Writable, stdio[4] as Readable)
    this.ended = new Promise((resolve) => {
      this.child.once('exit', resolve)
      this.child.once('error', (error) => {
        this.lastWords = error.message
        resolve(null)
      })
    })
    // A pipe that nobody reads would stop the browser.
    stderr?.on('data', (text: Buffer) => {
      this.lastWords = (this.lastWords + text).slice(-2000)
    })
  }

  get id(): number {
    return this.child.pid ?? 0
  }

  /** What the browser last wrote to the console, for a start that failed. */
  get complaint(): string {
    return this.lastWords.trim()
  }

  /** An ordinary app window, without tabs and address bar. */
  async openAppWindow(url: string): Promise<void> {
    const { options, devtools } = this
    if (options.headless)
      return void (await devtools.browser.send('Target.createTarget', { url, newWindow: true }))
    if (devtools.closed) throw new Error('the browser has gone')
    // The protocol cannot open one. A second start of the program hands the address to the first, and ends.
    const flags = browserFlags(options).filter((flag) => flag !== '--no-startup-window')
    // Without "--test-type" the window begins with a bar that warns of our flags.
    const second = spawn(options.program, [...flags, '--test-type', `--app=${url}`], {
      env: inKorean(options.env),
      // Where the first has just gone, it becomes a browser of its own. The pipes then end it with this process too.
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    })
    void this.ended.then(() => second.kill())
    await once(second, 'exit')
  }

  async close(): Promise<void> {
    this.devtools.browser.send('Browser.close').catch(() => {}) // the answer is lost with the browser
    const limit = setTimeout(() => this.child.kill('SIGKILL'), 5000)
    await this.ended
    clearTimeout(limit)
  }
}

/**
 * Date fields and the browser's own menus follow LANGUAGE on Linux, and a flag on Windows. Started without any locale, as
 * in a container, the browser could read no file with a Korean name.
 */
const inKorean = (env: NodeJS.ProcessEnv) => ({ LANG: 'C.UTF-8', ...env, LANGUAGE: 'ko' })

/** A WAV file that is played over and over in place of the microphone, as in the demo. */
const fileMicrophone = (file: string): string[] => [
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-audio-capture=${file}`,
]

export function browserFlags(
  { profile, headless, port, env, flags = [] }: BrowserOptions,
  system = process.platform,
): string[] {
  const microphone = env.PELMORIA_MICROPHONE_FILE
  // Elsewhere than on Linux the browser's audio process may read no files.
  const disabled = [...UNUSED_FEATURES, ...(microphone && system !== 'linux' ? ['AudioServiceSandbox'] : [])]
  return [
    '--remote-debugging-pipe',
    '--lang=ko',
    `--user-data-dir=${profile}`,
    `--enable-features=${FEATURES}`,
    `--disable-features=${disabled}`,
    `--host-resolver-rules=${Object.values(PAGE_HOSTS).map((host) => `MAP ${host}:80 127.0.0.1:${port}`)}`,
    // The browser then also outlives its last window.
    '--no-startup-window',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    // With the pipe, every site would be told that a program browses, also while the person does. The second takes the
    // pickers of files and folders away from sites: the permission for them has no name by which it could be refused.
    '--disable-blink-features=AutomationControlled,FileSystemAccessLocal',
    // A hidden window goes on working.
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    ...(headless ? ['--headless=new'] : []),
    // The hash of the key of a site's own certificate, such as that of the demo's shop.
    ...(env.PELMORIA_TRUSTED_KEY
      ? [`--ignore-certificate-errors-spki-list=${env.PELMORIA_TRUSTED_KEY}`]
      : []),
    ...(microphone ? fileMicrophone(microphone) : []),
    // Windows can be hidden and placed only there, also on a Wayland desktop.
    ...(system === 'linux' && env.DISPLAY && !headless ? ['--ozone-platform=x11'] : []),
    // Started by an administrator, the browser would start itself again without those rights, and without our pipes.
    ...(system === 'win32' ? ['--do-not-de-elevate'] : []),
    // The browser refuses its sandbox to root.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...flags,
  ]
}

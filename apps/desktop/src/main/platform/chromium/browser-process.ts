import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import { DevTools } from './devtools'
import { PAGE_HOSTS } from './page-hosts'

export interface BrowserOptions {
  program: string
  profile: string
  headless: boolean
  /** Where the page server listens. */
  port: number
  env: NodeJS.ProcessEnv
  /** Flags in addition to the usual ones. */
  flags?: readonly string[]
}

/** Features of the browser that we do not need. None of them protects the person. */
export const UNUSED_FEATURES = [
  // Pages for the address bar. Each hidden window that we use for drawing would load them, in two processes of their
  // own.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  // Requests to the browser's maker at each start.
  'AimEnabled',
  'PreconnectToSearch',
]

const FEATURES = [
  'IsolatedWebApps',
  'IsolatedWebAppDevMode',
  // Stops a script in a frame from taking the focus. The person's keys would otherwise miss the message box.
  'BlockingFocusWithoutUserActivation',
  // Asks the browser's maker for the signed-in accounts only if somebody has signed in.
  'SkipListAccountsWithoutGaiaCookies',
  // Runs each sandboxed frame in its own process, so that an endless loop in one does not stop the others.
  'IsolateSandboxedIframes:grouping/per-document',
]

/** The running browser program. It ends together with this process, since that closes its pipes. */
export class BrowserProcess {
  readonly devtools: DevTools
  /** Resolves with the exit code, or null after a signal or if the program could not start. */
  readonly ended: Promise<number | null>
  private readonly child: ChildProcess
  private errorOutput = ''

  constructor(private readonly options: BrowserOptions) {
    this.child = spawn(options.program, browserFlags(options), {
      env: withKoreanLocale(options.env),
      // In its own process group, so that Ctrl+C in the terminal reaches only this process, which then closes the
      // browser.
      detached: process.platform !== 'win32',
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    })
    const { stdio, stderr } = this.child
    this.devtools = new DevTools(stdio[3] as Writable, stdio[4] as Readable)
    this.ended = new Promise((resolve) => {
      this.child.once('exit', resolve)
      this.child.once('error', (error) => {
        this.errorOutput = error.message
        resolve(null)
      })
    })
    // Read the pipe: when it is full, the browser blocks.
    stderr?.on('data', (text: Buffer) => {
      this.errorOutput = (this.errorOutput + text).slice(-2000)
    })
  }

  get id(): number {
    return this.child.pid ?? 0
  }

  /** What the browser last wrote to the console. It explains a failed start. */
  get lastOutput(): string {
    return this.errorOutput.trim()
  }

  /** Opens an ordinary app window, without tabs and address bar. */
  async openAppWindow(url: string): Promise<void> {
    const { options, devtools } = this
    if (options.headless)
      return void (await devtools.browser.send('Target.createTarget', { url, newWindow: true }))
    if (devtools.closed) throw new Error('the browser has gone')
    // The protocol cannot open a window without tabs. Starting the program again passes the address to the running
    // browser; the second process then ends.
    const flags = browserFlags(options).filter((flag) => flag !== '--no-startup-window')
    // Without "--test-type" the window begins with a bar that warns of our flags.
    const second = spawn(options.program, [...flags, '--test-type', `--app=${url}`], {
      env: withKoreanLocale(options.env),
      // If the running browser has just ended, the second start becomes a browser itself. It ends with this process,
      // which closes its pipes.
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    })
    void this.ended.then(() => second.kill())
    await once(second, 'exit')
  }

  async close(): Promise<void> {
    this.devtools.browser.send('Browser.close').catch(() => {}) // the browser ends before it answers
    const limit = setTimeout(() => this.child.kill('SIGKILL'), 5000)
    await this.ended
    clearTimeout(limit)
  }
}

/**
 * Sets the language of the browser's date fields and menus: LANGUAGE does so on Linux, a flag on Windows. Without any
 * locale, as in a container, the browser could not read files with Korean names.
 */
const withKoreanLocale = (env: NodeJS.ProcessEnv) => ({ LANG: 'C.UTF-8', ...env, LANGUAGE: 'ko' })

/** Plays a WAV file in a loop in place of the microphone, for example in the demo. */
const fileMicrophoneFlags = (file: string): string[] => [
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-audio-capture=${file}`,
]

export function browserFlags(
  { profile, headless, port, env, flags = [] }: BrowserOptions,
  system = process.platform,
): string[] {
  const microphone = env.PELMORIA_MICROPHONE_FILE
  // Outside Linux, the sandbox of the browser's audio process forbids it to read files.
  const disabled = [...UNUSED_FEATURES, ...(microphone && system !== 'linux' ? ['AudioServiceSandbox'] : [])]
  return [
    '--remote-debugging-pipe',
    '--lang=ko',
    `--user-data-dir=${profile}`,
    `--enable-features=${FEATURES}`,
    `--disable-features=${disabled}`,
    `--host-resolver-rules=${Object.values(PAGE_HOSTS).map((host) => `MAP ${host}:80 127.0.0.1:${port}`)}`,
    // With this flag the browser also keeps running after its last window has closed.
    '--no-startup-window',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    // Writes `localStorage` to disk each second. Otherwise a killed browser loses what was typed in the last minute.
    '--enable-aggressive-domstorage-flushing',
    // The first feature tells every site that a program controls the browser, even while the person uses it. The second
    // gives sites the pickers for files and folders; its permission has no name by which it could be refused.
    '--disable-blink-features=AutomationControlled,FileSystemAccessLocal',
    // Hidden windows must go on working.
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    ...(headless ? ['--headless=new'] : []),
    // Also accepts the self-signed certificates of the demo and of tests, by the hashes of their keys.
    ...(env.PELMORIA_TRUSTED_KEY
      ? [`--ignore-certificate-errors-spki-list=${env.PELMORIA_TRUSTED_KEY}`]
      : []),
    ...(microphone ? fileMicrophoneFlags(microphone) : []),
    // Use X11 even on a Wayland desktop: only X11 lets us hide and place windows.
    ...(system === 'linux' && env.DISPLAY && !headless ? ['--ozone-platform=x11'] : []),
    // When an administrator starts the browser, it would restart itself without those rights, and without our pipes.
    ...(system === 'win32' ? ['--do-not-de-elevate'] : []),
    // As root the browser does not start with its sandbox.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...flags,
  ]
}

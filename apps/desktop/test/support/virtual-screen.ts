import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { randomInt } from 'node:crypto'

/** The tests are skipped if one of these is missing. For `testWith`. */
export const SCREEN_NEEDS = ['Xvfb', 'openbox', 'xdotool', 'wmctrl', 'xprop']

/** Resolves at the program's first output; false when it ends before that. */
const reportsReady = (program: ChildProcess): Promise<boolean> =>
  new Promise((resolve, reject) => {
    program.stdout?.once('data', () => resolve(true))
    program.once('exit', () => resolve(false)).once('error', reject)
  })

/**
 * The display number is random. The lowest free one may have just been another test's, and that test's last programs
 * could still connect to it. Without "-noreset" the server restarts whenever its last client leaves, and drops a client
 * that is just connecting.
 */
const startServer = async () => {
  const options = ['-displayfd', '1', '-noreset', '-nolisten', 'tcp', '-screen', '0', '1440x900x24']
  for (let tries = 0; tries < 5; tries++) {
    const display = `:${randomInt(1000, 50_000)}`
    const server = spawn('Xvfb', [display, ...options], { stdio: ['ignore', 'pipe', 'ignore'] })
    if (await reportsReady(server)) return { display, server }
  }
  throw new Error('The X server did not start.')
}

/** A virtual screen with a window manager. */
export class VirtualScreen {
  private constructor(
    readonly display: string,
    private readonly programs: ChildProcess[],
  ) {}

  static async open(): Promise<VirtualScreen> {
    const { display, server } = await startServer()
    const manager = spawn('openbox', ['--startup', 'echo ready'], {
      env: { ...process.env, DISPLAY: display },
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    const screen = new VirtualScreen(display, [manager, server])
    if (await reportsReady(manager)) return screen
    screen.close()
    throw new Error('The window manager did not start.')
  }

  /** Whether a window with this title is visible. */
  shows(title: string): boolean {
    return this.run('xdotool', 'search', '--onlyvisible', '--name', `^${title}$`)
  }

  /** How many windows the window manager lists. */
  windowCount(): number {
    const { stdout } = spawnSync('xprop', ['-root', '_NET_CLIENT_LIST'], { env: this.env, encoding: 'utf8' })
    return stdout.match(/0x/g)?.length ?? 0
  }

  hasFocus(title: string): boolean {
    return this.focusedTitle() === title
  }

  activate(title: string): void {
    this.run('wmctrl', '-F', '-a', title)
  }

  /** Moves and resizes a window, as dragging its frame does. */
  place(title: string, x: number, y: number, width: number, height: number): void {
    this.run('wmctrl', '-F', '-r', title, '-e', [0, x, y, width, height].join())
  }

  /** The title of the window that has the focus. */
  focusedTitle(): string {
    const asked = spawnSync('xdotool', ['getactivewindow', 'getwindowname'], {
      env: this.env,
      encoding: 'utf8',
    })
    return asked.stdout.trim()
  }

  /** Opens a window of another program, which takes the focus. It needs `xev`. */
  openOtherWindow(title: string): void {
    this.programs.unshift(spawn('xev', ['-name', title], { env: this.env, stdio: 'ignore' }))
  }

  /** Opens another program's window: a black frame from 10, 10 to 68, 68 on white. Returns its number. Needs `xev`. */
  openPatternWindow(title: string, width: number, height: number): number {
    const options = ['-name', title, '-geometry', `${width}x${height}`]
    this.programs.unshift(spawn('xev', options, { env: this.env, stdio: 'ignore' }))
    const search = ['search', '--sync', '--onlyvisible', '--name', `^${title}$`]
    return Number(spawnSync('xdotool', search, { env: this.env, encoding: 'utf8', timeout: 20_000 }).stdout)
  }

  pressCloseButton(title: string): void {
    this.run('wmctrl', '-F', '-c', title)
  }

  movePointer(x: number, y: number): void {
    this.run('xdotool', 'mousemove', `${Math.round(x)}`, `${Math.round(y)}`)
  }

  /** Clicks where the pointer is. */
  clickHere(): void {
    this.run('xdotool', 'click', '1')
  }

  click(x: number, y: number): void {
    this.run('xdotool', 'mousemove', '--sync', `${Math.round(x)}`, `${Math.round(y)}`, 'click', '1')
  }

  /** Types as slowly as a person, into whatever has the focus. */
  type(text: string): void {
    this.run('xdotool', 'type', '--delay', '120', text)
  }

  press(...keys: string[]): void {
    this.run('xdotool', 'key', '--delay', '120', ...keys)
  }

  private get env(): NodeJS.ProcessEnv {
    return { ...process.env, DISPLAY: this.display }
  }

  private run(program: string, ...args: string[]): boolean {
    const { status } = spawnSync(program, args, { env: this.env })
    return status === 0
  }

  close(): void {
    for (const program of this.programs) program.kill()
  }
}

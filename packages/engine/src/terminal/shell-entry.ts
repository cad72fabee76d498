import { randomUUID } from 'node:crypto'
import { TERMINAL_SCROLLBACK_MAX, type TerminalView } from '@pelmoria/contract'
import { bounded, type Clock, type Emit, type Timer } from '../core'
import type { Pty } from './pty'
import { ShellLine } from './shell-line'
import { TERMINAL_COPY } from './texts'

/** Output is gathered for this long into one event. */
export const FLUSH_MS = 12
/** With this much gathered the shell waits for the flush, so that a flood cannot outrun the pages. */
export const PENDING_MAX = 32_000
/** How long a shell may take to end after the hang-up. */
const HANG_UP_MS = 2000

/** Switches a mode of the terminal on or off, as the alternate screen or the marks around pasted text. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: it begins with an escape
const MODES = /\x1b\[\?([\d;]+)([hl])/g

/** One shell, from its start until it is forgotten, with its output. */
export class ShellEntry {
  readonly id = randomUUID()
  /** Settles with the start, also with a failed one. */
  readonly starting: Promise<void>
  private state: 'starting' | 'live' | 'exited' | 'forgotten' = 'starting'
  private pty: Pty | undefined
  private line: ShellLine | undefined
  private processEnded = Promise.resolve()
  /** Output that was sent; `pending` follows it. */
  private scrollback = ''
  private pending = ''
  /** Those that the output before `scrollback` has switched, and how. */
  private readonly modes = new Map<string, string>()
  private flushTimer: Timer | undefined

  constructor(
    readonly place: Pick<TerminalView, 'sessionKey' | 'cwd' | 'slot'>,
    spawn: () => Promise<Pty>,
    private readonly deps: { emit: Emit; clock: Clock },
  ) {
    this.starting = spawn().then(
      (pty) => this.attach(pty),
      (error: unknown) => this.failed(error),
    )
  }

  get exited(): boolean {
    return this.state === 'exited' || this.state === 'forgotten'
  }

  get view(): TerminalView {
    return { id: this.id, ...this.place, scrollback: this.output(), exited: this.exited }
  }

  /** Its process, while it is live. */
  get process(): Pty | undefined {
    return this.state === 'live' ? this.pty : undefined
  }

  /** Types into the shell. False when it has ended, or has not started yet. */
  type(keys: string): boolean {
    const { process } = this
    this.line?.typed(keys)
    process?.write(keys)
    return process !== undefined
  }

  /** Who would get a line typed now. Null when it would be a command of its own, as far as is known. */
  get lineHolder(): string | null {
    this.flush()
    return this.line?.holder(this.scrollback) ?? null
  }

  /** Sends the pending output now. */
  flush(): void {
    const data = this.pending
    this.line?.printed(data, this.scrollback)
    const output = this.scrollback + data
    for (const [, modes = '', how = ''] of output.slice(0, -TERMINAL_SCROLLBACK_MAX).matchAll(MODES)) {
      for (const mode of modes.split(';')) this.modes.set(mode, how)
    }
    this.scrollback = output.slice(-TERMINAL_SCROLLBACK_MAX)
    this.clearPending()
    if (data) this.deps.emit({ type: 'terminal.data', id: this.id, sessionKey: this.place.sessionKey, data })
  }

  /** Ends the shell without a further event, also one that is still starting. Resolves when its process is gone. */
  async forget(): Promise<void> {
    this.state = 'forgotten'
    this.clearPending()
    await this.starting
    const { pty } = this
    if (!pty) return
    const { clock } = this.deps
    const force = clock.setTimeout(() => pty.kill('SIGKILL'), HANG_UP_MS)
    pty.kill()
    await bounded(this.processEnded, { ms: 2 * HANG_UP_MS, clock }).catch(() => {}) // nothing more can be done
    clock.clearTimeout(force)
  }

  private attach(pty: Pty): void {
    this.pty = pty
    this.line = new ShellLine(pty)
    if (this.state === 'starting') this.state = 'live'
    pty.onData((data) => this.add(data))
    this.processEnded = new Promise((resolve) =>
      pty.onExit(({ exitCode }) => {
        resolve()
        this.ended(exitCode)
      }),
    )
  }

  private failed(error: unknown): void {
    this.state = 'exited'
    this.scrollback = TERMINAL_COPY.startFailed(error instanceof Error ? error.message : String(error))
  }

  private ended(exitCode?: number): void {
    this.pty = undefined
    if (this.state !== 'live') return
    this.add(TERMINAL_COPY.ended(exitCode))
    this.flush()
    this.state = 'exited'
    this.deps.emit({ type: 'terminal.exit', id: this.id, sessionKey: this.place.sessionKey, exitCode })
  }

  private add(data: string): void {
    if (this.state !== 'live') return
    this.pending += data
    this.flushTimer ??= this.deps.clock.setTimeout(() => this.flush(), FLUSH_MS)
    if (this.pending.length >= PENDING_MAX) this.pty?.pause()
  }

  private clearPending(): void {
    if (this.pending.length >= PENDING_MAX) this.pty?.resume()
    if (this.flushTimer) this.deps.clock.clearTimeout(this.flushTimer)
    this.flushTimer = undefined
    this.pending = ''
  }

  private output(): string {
    const modes = [...this.modes].map(([mode, how]) => `\x1b[?${mode}${how}`).join('')
    return modes + (this.scrollback + this.pending).slice(modes.length - TERMINAL_SCROLLBACK_MAX)
  }
}

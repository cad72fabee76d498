import { randomUUID } from 'node:crypto'
import { TERMINAL_SCROLLBACK_MAX, type TerminalView } from '@pelmoria/contract'
import { bounded, type Clock, type Emit, type Timer } from '../core'
import type { Pty } from './pty'
import { ShellLine } from './shell-line'
import { TERMINAL_COPY } from './texts'

/** Output is collected for this long before it is sent as one event. */
export const FLUSH_MS = 12
/** With this much unsent output the shell is paused until the next flush, so that pages can keep up. */
export const PENDING_MAX = 32_000
/** How long a shell has to exit after the hang-up signal, before it is killed. */
const HANG_UP_MS = 2000

/** Switches a terminal mode on or off, such as the alternate screen or bracketed paste. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: it begins with an escape
const MODES = /\x1b\[\?([\d;]+)([hl])/g

/** One shell with its output, from its start until it is removed. */
export class ShellEntry {
  readonly id = randomUUID()
  /** Resolves when the start has succeeded or failed. */
  readonly starting: Promise<void>
  private state: 'starting' | 'live' | 'exited' | 'forgotten' = 'starting'
  private pty: Pty | undefined
  private line: ShellLine | undefined
  private processEnded = Promise.resolve()
  /** Output that was already sent. `pending` comes after it. */
  private scrollback = ''
  private pending = ''
  /** Terminal modes that were set by output which is no longer in `scrollback`. */
  private readonly modes = new Map<string, string>()
  private flushTimer: Timer | undefined

  constructor(
    readonly place: Pick<TerminalView, 'sessionKey' | 'cwd' | 'slot'>,
    spawn: () => Promise<Pty>,
    private readonly deps: { emit: Emit; clock: Clock },
  ) {
    this.starting = spawn().then(
      (pty) => this.attach(pty),
      (error: unknown) => this.showStartError(error),
    )
  }

  get exited(): boolean {
    return this.state === 'exited' || this.state === 'forgotten'
  }

  get view(): TerminalView {
    return { id: this.id, ...this.place, scrollback: this.output(), exited: this.exited }
  }

  /** The shell's process while it is running. */
  get process(): Pty | undefined {
    return this.state === 'live' ? this.pty : undefined
  }

  /** Types into the shell. Returns false when it has ended or has not started yet. */
  type(keys: string): boolean {
    const { process } = this
    this.line?.typed(keys)
    process?.write(keys)
    return process !== undefined
  }

  /** What would receive a line typed now, such as a running program. Null when the shell would run it as a command. */
  get lineHolder(): string | null {
    this.flush()
    return this.line?.holder(this.scrollback) ?? null
  }

  /** Sends the pending output now. */
  flush(): void {
    const data = this.pending
    this.line?.printed(data, this.scrollback)
    const output = this.scrollback + data
    // Remember the terminal modes that the dropped part of the output has set.
    for (const [, modes = '', how = ''] of output.slice(0, -TERMINAL_SCROLLBACK_MAX).matchAll(MODES)) {
      for (const mode of modes.split(';')) this.modes.set(mode, how)
    }
    this.scrollback = output.slice(-TERMINAL_SCROLLBACK_MAX)
    this.clearPending()
    if (data) this.deps.emit({ type: 'terminal.data', id: this.id, sessionKey: this.place.sessionKey, data })
  }

  /** Ends the shell, even while it is starting, without sending an event. Resolves when its process has exited. */
  async stop(): Promise<void> {
    this.state = 'forgotten'
    this.clearPending()
    await this.starting
    const { pty } = this
    if (!pty) return
    const { clock } = this.deps
    const killTimer = clock.setTimeout(() => pty.kill('SIGKILL'), HANG_UP_MS)
    pty.kill()
    // Nothing else can be done if it does not exit.
    await bounded(this.processEnded, { ms: 2 * HANG_UP_MS, clock }).catch(() => {})
    clock.clearTimeout(killTimer)
  }

  private attach(pty: Pty): void {
    this.pty = pty
    this.line = new ShellLine(pty)
    if (this.state === 'starting') this.state = 'live'
    pty.onData((data) => this.addOutput(data))
    this.processEnded = new Promise((resolve) =>
      pty.onExit(({ exitCode }) => {
        resolve()
        this.handleExit(exitCode)
      }),
    )
  }

  private showStartError(error: unknown): void {
    this.state = 'exited'
    this.scrollback = TERMINAL_COPY.startFailed(error instanceof Error ? error.message : String(error))
  }

  private handleExit(exitCode?: number): void {
    this.pty = undefined
    if (this.state !== 'live') return
    this.addOutput(TERMINAL_COPY.ended(exitCode))
    this.flush()
    this.state = 'exited'
    this.deps.emit({ type: 'terminal.exit', id: this.id, sessionKey: this.place.sessionKey, exitCode })
  }

  private addOutput(data: string): void {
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

  /** The latest output, after the terminal modes that older output has set. */
  private output(): string {
    const modes = [...this.modes].map(([mode, how]) => `\x1b[?${mode}${how}`).join('')
    return modes + (this.scrollback + this.pending).slice(modes.length - TERMINAL_SCROLLBACK_MAX)
  }
}

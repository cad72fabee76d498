import { existsSync } from 'node:fs'
import { MAX_SHELLS, type TerminalView } from '@pelmoria/contract'
import { mayOpenPager } from '../approvals'
import type { Clock, Emit } from '../core'
import { defaultShell, shellEnv } from './default-shell'
import type { Pty, SpawnPty } from './pty'
import { ShellEntry } from './shell-entry'
import { workingFolders } from './shell-process'
import { TERMINAL_COPY } from './texts'

interface TerminalDeps {
  emit: Emit
  clock: Clock
  /** Starts a program on a pseudo-terminal. If absent, no shell can start. */
  spawnPty?: SpawnPty
}

const MAX_SIZE = { cols: 1000, rows: 500 }
/** The size of a shell that is started before any page shows it. */
const TOOL_SIZE = { cols: 100, rows: 30 }
/** How long a pager may take to open after its command was typed, perhaps into a shell that is still starting. */
const PAGER_MS = 3000
/** How long the previous command may take to return to the prompt. */
const PROMPT_MS = 500
/** Discards the line that the shell is reading. The text stays visible above the new prompt. */
const CTRL_C = '\x03'

/**
 * The interactive shells of all conversations. The output of an ended shell stays readable until its slot is used
 * again.
 */
export class TerminalShells {
  private readonly byId = new Map<string, ShellEntry>()
  /** Removed shells whose process has not exited yet. */
  private readonly ending = new Set<Promise<void>>()
  /** Until when a typed command may still open a pager in a shell. The pager would receive the next line. */
  private readonly pagerDue = new WeakMap<Pty, number>()
  private stopped = false

  constructor(private readonly deps: TerminalDeps) {}

  async open(sessionKey: string, cwd: string, cols: number, rows: number, slot = 0): Promise<TerminalView> {
    const place = {
      sessionKey,
      cwd,
      slot: Number.isInteger(slot) && slot > 0 && slot < MAX_SHELLS ? slot : 0,
    }
    const entry = this.running(place) ?? this.start(place, cols, rows)
    await entry.starting
    // Flush first, so that later events do not repeat output that the returned view contains.
    entry.flush()
    this.resize(entry.id, cols, rows)
    return entry.view
  }

  /** The main shell. Starts it when there is none. */
  async shellFor(sessionKey: string, cwd: string): Promise<TerminalView> {
    const place = { sessionKey, cwd, slot: 0 }
    const entry = this.running(place) ?? this.start(place, TOOL_SIZE.cols, TOOL_SIZE.rows)
    await entry.starting
    return entry.view
  }

  input(id: string, data: string): void {
    if (!this.byId.get(id)?.type(data)) throw new Error(TERMINAL_COPY.closed)
  }

  /** Runs code as a command of its own, also when the shell's line already contains typed text. */
  async run(sessionKey: string, cwd: string, code: string): Promise<TerminalView> {
    const entry = this.shellInSlot(sessionKey, 0)
    if (entry?.lineHolder === TERMINAL_COPY.heldByLine) {
      entry.type(CTRL_C)
      await this.pause(PROMPT_MS) // A shell may drop keys that arrive before its new prompt.
    }
    return this.type(sessionKey, cwd, code.replace(/\r?\n$/, ''), true)
  }

  async type(sessionKey: string, cwd: string, text: string, enter: boolean): Promise<TerminalView> {
    const view = await this.shellFor(sessionKey, cwd)
    if (!view.exited) this.input(view.id, text.replace(/\r?\n/g, '\r') + (enter ? '\r' : ''))
    const pty = this.byId.get(view.id)?.process
    if (pty && mayOpenPager(text)) this.pagerDue.set(pty, this.deps.clock.now() + PAGER_MS)
    this.deps.emit({ type: 'terminal.ran', sessionKey })
    return view
  }

  /** What the main shell shows. */
  screen(sessionKey: string): Pick<TerminalView, 'scrollback' | 'exited'> | undefined {
    return this.shellInSlot(sessionKey, 0)?.view
  }

  /** The current folder of the main shell, as a list of one. Empty if the system does not report it. */
  async folders(sessionKey: string): Promise<string[]> {
    const pty = this.shellInSlot(sessionKey, 0)?.process
    return pty ? workingFolders(pty.pid) : []
  }

  /** Whether a program is running in any shell. On Windows this is guessed from the shell's output. */
  get working(): boolean {
    return [...this.byId.values()].some((entry) => {
      const pty = entry.process
      if (!pty) return false
      if (process.platform === 'win32') return entry.lineHolder !== null
      return pty.foreground !== 0 && pty.foreground !== pty.pid
    })
  }

  /**
   * What would receive a line typed into the main shell, as a text for the approval card. Null if the shell would run
   * the line, or if a new shell has to be started.
   */
  async holder(sessionKey: string): Promise<string | null> {
    const entry = this.shellInSlot(sessionKey, 0)
    const pty = entry?.process
    if (!pty) return null
    const holderAfter = async (ms: number) => {
      if (ms > 0) await this.pause(ms)
      return entry.lineHolder
    }
    // First wait for a pager that may still open. If something holds the line then, look again: it may be a command
    // that is just ending.
    return (
      (await holderAfter((this.pagerDue.get(pty) ?? 0) - this.deps.clock.now())) && holderAfter(PROMPT_MS)
    )
  }

  resize(id: string, cols: number, rows: number): void {
    try {
      this.byId.get(id)?.process?.resize(clamp(cols, MAX_SIZE.cols), clamp(rows, MAX_SIZE.rows))
    } catch {
      // The shell has just ended.
    }
  }

  kill(id: string): void {
    const ended = this.byId.get(id)?.stop()
    if (!ended) return
    this.byId.delete(id)
    this.ending.add(ended)
    void ended.then(() => this.ending.delete(ended))
  }

  close(sessionKey: string): void {
    for (const { id, place } of this.byId.values()) if (place.sessionKey === sessionKey) this.kill(id)
  }

  /** Resolves when every shell has exited. Afterwards no shell can start, even if an agent requests one. */
  async stopAll(): Promise<void> {
    this.stopped = true
    for (const id of this.byId.keys()) this.kill(id)
    await Promise.all(this.ending)
  }

  private pause(ms: number): Promise<void> {
    return new Promise((resolve) => this.deps.clock.setTimeout(resolve, ms))
  }

  private shellInSlot(sessionKey: string, slot: number): ShellEntry | undefined {
    return [...this.byId.values()].find(({ place }) => place.sessionKey === sessionKey && place.slot === slot)
  }

  private running({ sessionKey, slot }: ShellEntry['place']): ShellEntry | undefined {
    const entry = this.shellInSlot(sessionKey, slot)
    return entry?.exited ? undefined : entry
  }

  /** Starts a shell, and removes the ended one in the same slot. */
  private start(place: ShellEntry['place'], cols: number, rows: number): ShellEntry {
    const before = this.shellInSlot(place.sessionKey, place.slot)
    if (before) this.kill(before.id)
    const { spawnPty } = this.deps
    const { program, args } = defaultShell()
    const spawn = async () => {
      if (!spawnPty || this.stopped) throw new Error(TERMINAL_COPY.unavailable)
      if (!existsSync(place.cwd)) throw new Error(TERMINAL_COPY.noFolder)
      const size = { cols: clamp(cols, MAX_SIZE.cols), rows: clamp(rows, MAX_SIZE.rows) }
      return spawnPty(program, args, { cwd: place.cwd, ...size, env: shellEnv() })
    }
    const entry = new ShellEntry(place, spawn, this.deps)
    this.byId.set(entry.id, entry)
    return entry
  }
}

/** A pseudo-terminal takes only whole numbers from 1. */
const clamp = (size: number, most: number): number => Math.min(most, Math.max(1, Math.floor(size) || 1))

import { existsSync } from 'node:fs'
import { MAX_SHELLS, type TerminalView } from '@pelmoria/contract'
import { mayOpenPager } from '../approvals'
import type { Clock, Emit } from '../core'
import { defaultShell, type ShellProgram, shellEnv } from './default-shell'
import type { Pty, SpawnPty } from './pty'
import { ShellEntry } from './shell-entry'
import { workingFolders } from './shell-process'
import { TERMINAL_COPY } from './texts'

interface TerminalDeps {
  emit: Emit
  clock: Clock
  /** Without it no shell can start. */
  spawnPty?: SpawnPty
  shell?: ShellProgram
  env?: Record<string, string>
}

const MOST = { cols: 1000, rows: 500 }
/** For a shell that is started before any screen shows it. */
const TOOL_SIZE = { cols: 100, rows: 30 }
/** How long a pager may take to come up after its line was typed, perhaps into a shell that is still starting. */
const PAGER_MS = 3000
/** How long the previous command may take to give the terminal back. */
const PROMPT_MS = 500

/** The interactive shells of all conversations. An ended one stays readable until its slot is opened again. */
export class TerminalShells {
  private readonly byId = new Map<string, ShellEntry>()
  /** Forgotten shells whose process is not gone yet. */
  private readonly ending = new Set<Promise<void>>()
  /** Until when a pager may still come up in a shell. */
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
    // Before the answer, so that later events repeat nothing of its scrollback.
    entry.flush()
    this.resize(entry.id, cols, rows)
    return entry.view
  }

  /** The main shell, started if need be. */
  async shellFor(sessionKey: string, cwd: string): Promise<TerminalView> {
    const place = { sessionKey, cwd, slot: 0 }
    const entry = this.running(place) ?? this.start(place, TOOL_SIZE.cols, TOOL_SIZE.rows)
    await entry.starting
    return entry.view
  }

  input(id: string, data: string): void {
    if (!this.byId.get(id)?.type(data)) throw new Error(TERMINAL_COPY.closed)
  }

  run(sessionKey: string, cwd: string, code: string): Promise<TerminalView> {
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
    return this.inSlot(sessionKey, 0)?.view
  }

  /** Where a line typed into the main shell would run now, as far as the system tells. */
  async folders(sessionKey: string): Promise<string[]> {
    const pty = this.inSlot(sessionKey, 0)?.process
    return pty ? workingFolders(pty.pid) : []
  }

  /** Whether a program runs in some shell, as far as the system tells, or on Windows what the shell shows. */
  get working(): boolean {
    return [...this.byId.values()].some((entry) => {
      const pty = entry.process
      if (!pty) return false
      if (process.platform === 'win32') return entry.lineHolder !== null
      return pty.foreground !== 0 && pty.foreground !== pty.pid
    })
  }

  /** Who would get a line typed into the main shell. Null when it would be a command of its own, as in a new one. */
  async holder(sessionKey: string): Promise<string | null> {
    const entry = this.inSlot(sessionKey, 0)
    const pty = entry?.process
    if (!pty) return null
    const { clock } = this.deps
    const holderAfter = async (ms: number) => {
      if (ms > 0) await new Promise<void>((resolve) => clock.setTimeout(resolve, ms))
      return entry.lineHolder
    }
    return (await holderAfter((this.pagerDue.get(pty) ?? 0) - clock.now())) && holderAfter(PROMPT_MS)
  }

  resize(id: string, cols: number, rows: number): void {
    try {
      this.byId.get(id)?.process?.resize(clamp(cols, MOST.cols), clamp(rows, MOST.rows))
    } catch {
      // The shell has just ended.
    }
  }

  kill(id: string): void {
    const ended = this.byId.get(id)?.forget()
    if (!ended) return
    this.byId.delete(id)
    this.ending.add(ended)
    void ended.then(() => this.ending.delete(ended))
  }

  close(sessionKey: string): void {
    for (const { id, place } of this.byId.values()) if (place.sessionKey === sessionKey) this.kill(id)
  }

  /** Resolves when every shell is gone. None starts afterwards, though an agent may still ask for one. */
  async stopAll(): Promise<void> {
    this.stopped = true
    for (const id of this.byId.keys()) this.kill(id)
    await Promise.all(this.ending)
  }

  private inSlot(sessionKey: string, slot: number): ShellEntry | undefined {
    return [...this.byId.values()].find(({ place }) => place.sessionKey === sessionKey && place.slot === slot)
  }

  private running({ sessionKey, slot }: ShellEntry['place']): ShellEntry | undefined {
    const entry = this.inSlot(sessionKey, slot)
    return entry?.exited ? undefined : entry
  }

  /** Starts a shell in place of the slot's ended one. */
  private start(place: ShellEntry['place'], cols: number, rows: number): ShellEntry {
    const before = this.inSlot(place.sessionKey, place.slot)
    if (before) this.kill(before.id)
    const { spawnPty, shell = defaultShell(), env = shellEnv() } = this.deps
    const spawn = async () => {
      if (!spawnPty || this.stopped) throw new Error(TERMINAL_COPY.unavailable)
      if (!existsSync(place.cwd)) throw new Error(TERMINAL_COPY.noFolder)
      const size = { cols: clamp(cols, MOST.cols), rows: clamp(rows, MOST.rows) }
      return spawnPty(shell.program, shell.args, { cwd: place.cwd, ...size, env })
    }
    const entry = new ShellEntry(place, spawn, this.deps)
    this.byId.set(entry.id, entry)
    return entry
  }
}

/** A pseudo-terminal takes only whole numbers from 1. */
const clamp = (size: number, most: number): number => Math.min(most, Math.max(1, Math.floor(size) || 1))

import { spawn } from 'node:child_process'
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { killTree, type Start, startedAt } from '../../process'
import { endLeftCommands } from './left-commands'

/** How far the start of a process, as the system tells it, may lie from its note. */
const SAME_START_MS = 3000
/** A program takes about two seconds to end its command and then itself. */
const END_MS = 5000

/**
 * Notes which programs run. They work on when the engine is killed, and the next one would set a second agent to the
 * same work. A note is an empty file: its name is the id of the process, its time the moment of the start.
 */
export class ProgramNotes {
  /** The notes of an earlier engine. This one may start its first programs before it ends those. */
  private readonly left: Set<number>

  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true })
    this.left = new Set(readdirSync(folder).map(Number).filter(Boolean))
  }

  /** Notes a program that has just been started, until it is gone. */
  keep(pid: number, gone: Promise<void>): void {
    this.left.delete(pid) // the system has given the id anew
    try {
      writeFileSync(this.note(pid), '')
    } catch {
      return // A full disk, for example. The program can do without.
    }
    void gone.then(() => this.remove(pid))
  }

  /** Starts a program and notes it. */
  readonly start: Start = (...program) => {
    const child = spawn(...program)
    if (child.pid) this.keep(child.pid, new Promise((resolve) => child.once('exit', () => resolve())))
    return child
  }

  /** Ends the programs, and their commands, that an earlier engine has left at work. */
  async endLeft(): Promise<void> {
    await Promise.all(
      [...this.left].map(async (pid) => {
        await endProgram(pid, statSync(this.note(pid)).mtimeMs)
        this.remove(pid)
      }),
    )
  }

  private remove(pid: number): void {
    rmSync(this.note(pid), { force: true })
  }

  private note(pid: number): string {
    return path.join(this.folder, String(pid))
  }
}

const endProgram = async (pid: number, noted: number): Promise<void> => {
  const start = await startedAt(pid)
  if (start !== null) {
    if (Math.abs(start - noted) > SAME_START_MS) return // another program has the id now
    if (process.platform === 'win32') killTree({ pid })
    else if (!(await endsAfter(pid, 'SIGTERM'))) await endsAfter(pid, 'SIGKILL')
  }
  await endLeftCommands(pid)
}

const endsAfter = async (pid: number, signal: NodeJS.Signals): Promise<boolean> => {
  try {
    process.kill(pid, signal)
  } catch {
    return true // It has ended meanwhile.
  }
  for (const end = Date.now() + END_MS; Date.now() < end; await pause(50)) {
    if ((await startedAt(pid)) === null) return true
  }
  return false
}

import { spawn } from 'node:child_process'
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { killTree, type Start, startedAt } from '../../process'
import { endLeftCommands } from './left-commands'

/** Tolerance between the start time of a process and the time of its note. */
const SAME_START_MS = 3000
/** How long to wait for a program's end. It takes about two seconds to end its command and then itself. */
const END_MS = 5000

/**
 * Records the running agent programs on disk. They survive a kill of the engine, and the next engine would start a
 * second agent on the same work. A note is an empty file: its name is the process id, its time the start of the
 * process.
 */
export class ProgramNotes {
  /** Process ids that an earlier engine noted. Read at the start, before new programs add theirs. */
  private readonly earlierPids: Set<number>

  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true })
    this.earlierPids = new Set(readdirSync(folder).map(Number).filter(Boolean))
  }

  /** Records a new program until `gone` resolves. */
  record(pid: number, gone: Promise<void>): void {
    this.earlierPids.delete(pid) // the system has reused the id
    try {
      writeFileSync(this.fileOf(pid), '')
    } catch {
      return // For example on a full disk. The program runs without a note.
    }
    void gone.then(() => this.remove(pid))
  }

  /** Starts a program and records it. */
  readonly start: Start = (...program) => {
    const child = spawn(...program)
    if (child.pid) this.record(child.pid, new Promise((resolve) => child.once('exit', () => resolve())))
    return child
  }

  /** Ends the programs, and their commands, that an earlier engine left running. */
  async endLeftPrograms(): Promise<void> {
    await Promise.all(
      [...this.earlierPids].map(async (pid) => {
        await endProgram(pid, statSync(this.fileOf(pid)).mtimeMs)
        this.remove(pid)
      }),
    )
  }

  private remove(pid: number): void {
    rmSync(this.fileOf(pid), { force: true })
  }

  private fileOf(pid: number): string {
    return path.join(this.folder, String(pid))
  }
}

const endProgram = async (pid: number, notedStart: number): Promise<void> => {
  const start = await startedAt(pid)
  if (start !== null) {
    if (Math.abs(start - notedStart) > SAME_START_MS) return // the id now belongs to another program
    if (process.platform === 'win32') killTree({ pid })
    else if (!(await signalAndWait(pid, 'SIGTERM'))) await signalAndWait(pid, 'SIGKILL')
  }
  await endLeftCommands(pid)
}

const signalAndWait = async (pid: number, signal: NodeJS.Signals): Promise<boolean> => {
  try {
    process.kill(pid, signal)
  } catch {
    return true // the process has ended meanwhile
  }
  for (const end = Date.now() + END_MS; Date.now() < end; await pause(50)) {
    if ((await startedAt(pid)) === null) return true
  }
  return false
}

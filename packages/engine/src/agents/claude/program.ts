import type { ChildProcess, ChildProcessByStdio } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import type { SpawnOptions } from '@anthropic-ai/claude-agent-sdk/core'
import { killTree, spawnProcess } from '../../process'
import { endLeftCommands } from './left-commands'
import type { ProgramNotes } from './program-notes'

type Program = ChildProcessByStdio<Writable, Readable, null>

/** The program behind one child: the kit starts and ends it through here, so that nothing of it is left over. */
export class ClaudeProgram {
  /** Settles when the program and its commands are gone, at once while there is none. */
  gone: Promise<void> = Promise.resolve()

  constructor(private readonly notes?: ProgramNotes) {}

  readonly start = ({ command, args, cwd, env, signal }: SpawnOptions): Program => {
    const child = spawnProcess(command, args, {
      cwd,
      env,
      signal,
      stdio: ['pipe', 'pipe', 'ignore'],
    }) as Program
    this.gone = ended(child)
    if (child.pid) this.notes?.keep(child.pid, this.gone)
    if (process.platform === 'win32') {
      // There the program's commands would outlive it.
      child.kill = () => {
        killTree(child)
        return true
      }
    }
    return child
  }
}

const ended = (child: ChildProcess): Promise<void> =>
  new Promise((resolve) => {
    const { pid } = child
    if (pid) child.once('exit', (_code, signal) => resolve(signal ? endLeftCommands(pid) : undefined))
    else child.once('error', () => resolve()) // It could not be started.
  })

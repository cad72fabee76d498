import type { ChildProcess, ChildProcessByStdio } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import type { SpawnOptions } from '@anthropic-ai/claude-agent-sdk/core'
import { killTree, spawnProcess } from '../../process'
import { endLeftCommands } from './left-commands'
import type { ProgramNotes } from './program-notes'

type Program = ChildProcessByStdio<Writable, Readable, null>

/** The process of one Claude child. The SDK starts and kills it through this class, so that its commands end too. */
export class ClaudeProgram {
  /** Resolves when the program and its commands have ended; at once if none was started. */
  gone: Promise<void> = Promise.resolve()

  constructor(private readonly notes?: ProgramNotes) {}

  readonly start = ({ command, args, cwd, env, signal }: SpawnOptions): Program => {
    const child = spawnProcess(command, args, {
      cwd,
      env,
      signal,
      stdio: ['pipe', 'pipe', 'ignore'],
    }) as Program
    this.gone = whenEnded(child)
    if (child.pid) this.notes?.record(child.pid, this.gone)
    if (process.platform === 'win32') {
      // On Windows the program's commands would survive a plain kill.
      child.kill = () => {
        killTree(child)
        return true
      }
    }
    return child
  }
}

/** Resolves when the program has ended. If a signal killed it, also ends the shell commands that it left running. */
const whenEnded = (child: ChildProcess): Promise<void> =>
  new Promise((resolve) => {
    const { pid } = child
    if (pid) child.once('exit', (_code, signal) => resolve(signal ? endLeftCommands(pid) : undefined))
    else child.once('error', () => resolve()) // the program could not be started
  })

/*
 * Starts an installer without input and turns each way it can end into a resolved `RunResult`.
 * Whichever of error, close, time limit or abort comes first decides the result, since a promise
 * settles once. The code is null unless the program closed with an exit code of its own.
 */
import type { ChildProcess } from 'node:child_process'
import { collectOutput } from './collect-output'
import { killTree } from './kill-tree'
import type { RunResult } from './run-process'
import { spawnProcess } from './spawn-process'

export interface InstallerOptions {
  cwd?: string
  env?: NodeJS.ProcessEnv
  /** In milliseconds. */
  timeLimit?: number
  /** Ends the error output of an installer that took longer. */
  timedOut?: string
  /** Ends it early. */
  signal?: AbortSignal
}

/** Runs an installer, and kills it with all its helpers when the time is up. Never fails. */
export const runInstaller = (
  program: string,
  args: readonly string[],
  { cwd, env, timeLimit, timedOut = '', signal }: InstallerOptions = {},
): Promise<RunResult> =>
  new Promise((resolve) => {
    let child: ChildProcess
    try {
      child = spawnProcess(program, args, {
        cwd,
        env,
        stdio: ['ignore', 'pipe', 'pipe'],
        detached: process.platform !== 'win32',
      })
    } catch (error) {
      // Covers a `spawnProcess` that throws at once; a start that fails later arrives as the
      // `error` event.
      resolve({ code: null, stdout: '', stderr: (error as Error).message })
      return
    }
    const output = collectOutput(child)
    // Takes the output as collected so far, with `failure` added to the error text.
    const finish = (code: number | null, failure = '') => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', end)
      resolve({ code, stdout: output.stdout, stderr: output.stderr + failure })
    }
    const kill = (failure?: string) => {
      killTree(child.pid)
      finish(null, failure)
    }
    const end = () => kill()
    const timer = timeLimit === undefined ? undefined : setTimeout(() => kill(`\n${timedOut}`), timeLimit)
    child.once('error', (error) => finish(null, error.message))
    child.once('close', (code) => finish(code))
    // A signal that has already fired sends no further `abort` event, so it is checked directly.
    if (signal?.aborted) end()
    else signal?.addEventListener('abort', end, { once: true })
  })

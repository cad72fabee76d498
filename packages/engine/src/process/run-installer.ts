import type { ChildProcess } from 'node:child_process'
import { collectOutput } from './collect-output'
import { killTree } from './kill-tree'
import type { RunResult } from './run-process'
import { spawnProcess } from './spawn-process'

/** Runs an installer and kills it with all its helpers when the time is up. Never fails. */
export const runInstaller = (
  program: string,
  args: readonly string[],
  timeLimit: number,
  timedOut: string,
  env?: NodeJS.ProcessEnv,
): Promise<RunResult> =>
  new Promise((resolve) => {
    let child: ChildProcess
    try {
      child = spawnProcess(program, args, {
        stdio: ['ignore', 'pipe', 'pipe'],
        detached: process.platform !== 'win32',
        ...(env && { env }),
      })
    } catch (error) {
      resolve({ code: null, stdout: '', stderr: (error as Error).message })
      return
    }
    const output = collectOutput(child)
    const finish = (code: number | null, failure = '') => {
      clearTimeout(timer)
      resolve({ code, stdout: output.stdout, stderr: output.stderr + failure })
    }
    const timer = setTimeout(() => {
      killTree(child.pid)
      finish(null, `\n${timedOut}`)
    }, timeLimit)
    child.once('error', (error) => finish(null, error.message))
    child.once('close', (code) => finish(code))
  })

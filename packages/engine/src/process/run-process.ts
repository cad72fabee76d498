import type { SpawnOptions } from 'node:child_process'
import { collectOutput } from './collect-output'
import { type Start, spawnProcess } from './spawn-process'

export interface RunResult {
  /** Null when the program ended by a signal, ran out of time or could not be started. */
  code: number | null
  stdout: string
  stderr: string
}

/** Runs a program to its end. Fails only when it cannot be started; a `timeout` ends the program alone. */
export const runProcess = (
  program: string,
  args: readonly string[],
  options: SpawnOptions = {},
  start?: Start,
): Promise<RunResult> =>
  new Promise((resolve, reject) => {
    const child = spawnProcess(program, args, { stdio: ['ignore', 'pipe', 'pipe'], ...options }, start)
    const output = collectOutput(child)
    child.once('error', reject)
    child.once('close', (code) => resolve({ code, ...output }))
  })

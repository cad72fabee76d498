import type { SpawnOptions } from 'node:child_process'
import { collectOutput } from './collect-output'
import type { Start } from './spawn-process'
import { type StopOptions, startStoppable } from './start-stoppable'

export interface RunResult {
  /** Null when the program ended by a signal or could not be started. */
  code: number | null
  stdout: string
  /** Also says why the program could not be started. */
  stderr: string
  timedOut?: boolean
}

export interface RunOptions extends SpawnOptions, StopOptions {
  /** How many characters of the end of its output are kept. */
  keep?: number
  onStdout?(text: string): void
}

/** Runs a program to its end. Never fails. */
export const runStoppable = async (
  program: string,
  args: readonly string[],
  { keep, onStdout, ...options }: RunOptions = {},
  start?: Start,
): Promise<Required<RunResult> & { output: string; error?: Error }> => {
  const { child, ended } = startStoppable(program, args, options, start)
  const texts = collectOutput(child, keep)
  if (onStdout) child?.stdout?.on('data', onStdout)
  const { code, timedOut, error } = await ended
  if (!error) return { code, ...texts, timedOut }
  return { code, stdout: '', stderr: error.message, output: error.message, timedOut, error }
}

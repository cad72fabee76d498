import type { SpawnOptions } from 'node:child_process'
import { collectOutput } from './collect-output'
import type { Start } from './spawn-process'
import { type StopOptions, startStoppable } from './start-stoppable'

export interface RunResult {
  /** Null if a signal ended the program or if it could not be started. */
  code: number | null
  stdout: string
  /** Contains the reason if the program could not be started. */
  stderr: string
  timedOut?: boolean
}

export interface RunOptions extends SpawnOptions, StopOptions {
  /** How many characters are returned, counted from the end of the output. */
  keep?: number
  onStdout?(text: string): void
}

/** Runs a program until it ends. Never rejects. */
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

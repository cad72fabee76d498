import { type RunOptions, type RunResult, runStoppable } from './run-stoppable'
import type { Start } from './spawn-process'

/**
 * Runs a program until it ends, for at most `timeout` milliseconds. Rejects only if it cannot be started or if its
 * signal aborts.
 */
export const runProcess = async (
  program: string,
  args: readonly string[],
  options?: RunOptions,
  start?: Start,
): Promise<RunResult> => {
  const { code, stdout, stderr, error } = await runStoppable(program, args, options, start)
  if (error) throw error
  options?.signal?.throwIfAborted()
  return { code, stdout, stderr }
}

import { runProcess } from '../process'
import type { Launch } from './launch'
import { ProgramGone } from './rpc'
import type { Environment } from './search-path'

/**
 * After a program has ended instead of answering: its version, or null. Very old versions end because they do not know
 * the arguments with which we start them. Rethrows any other failure.
 */
export const versionOfEnded = async (
  failure: unknown,
  { command, args }: Launch,
  options: { env: Environment; signal: AbortSignal; cwd: string },
): Promise<string | null> => {
  if (!(failure instanceof ProgramGone)) throw failure
  const printed = await runProcess(command, [...args, '--version'], options).catch(() => null)
  return /\d+\.\d+\.\d+/.exec(printed?.stdout ?? '')?.[0] ?? null
}

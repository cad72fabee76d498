import { runProcess } from '../process'
import type { Launch } from './launch'
import { ProgramGone } from './rpc'
import type { Environment } from './search-path'

/**
 * The version of a program that ended in place of its first answer, or null: one that is much too old does not know the
 * way in which it was started. Any other failure is thrown again.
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

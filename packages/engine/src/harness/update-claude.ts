/*
 * Asks the program for its version, runs its updater, and asks again, because the result is judged
 * by comparing both versions and not by the exit code alone. Callers that arrive during an update
 * share its run through `installOnce`.
 */
import { installError } from './install'
import type { UpkeepDeps } from './upkeep-deps'

type ClaudeUpdate = 'absent' | 'failed' | 'updated' | 'current'

/** Runs the Claude program's own update. Returns the version after it. */
export const updateClaude = async (
  { programs, log, changed }: UpkeepDeps,
  program: string | null,
): Promise<{ result: ClaudeUpdate; version: string | null }> => {
  const before = program === null ? null : await programs.tool(program)
  if (program === null || !before?.installed) {
    log('harness.autoUpdate', { tool: 'claude', absent: true })
    return { result: 'absent', version: null }
  }
  const from = before.version
  const run = await programs.installOnce('claude', () => programs.install(program, ['update']))
  const after = await programs.tool(program)
  // An unreadable version after the update counts as unchanged. If the program still runs and the
  // updater ended with 0, the result is then "current".
  const to = after.version ?? from
  const failed = run.code !== 0 || !after.installed
  const result = failed ? 'failed' : to === from ? 'current' : 'updated'
  const said = installError(`${run.stdout}\n${run.stderr}`)
  log('harness.autoUpdate', { tool: 'claude', from, to, code: run.code, result, said })
  changed()
  return { result, version: to }
}

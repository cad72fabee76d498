/*
 * Decides step by step whether Codex needs an update and can perform it, and returns at the first
 * step that rules it out. Only then does it run the updater, after which it starts the program
 * again to see whether it still works. The outcome is noted in `failures`, which later calls
 * consult before another attempt.
 */
import { win32 } from 'node:path'
import { codexSpawnEnv, type Environment, isAtLeast, type Launch } from '../agents'
import { installError } from './install'
import type { UpkeepDeps } from './upkeep-deps'

type CodexUpdate = 'absent' | 'unknown' | 'current' | 'skipped' | 'broken' | 'failed' | 'updated'

/** The key of this update in `FailedInstalls`. */
const ATTEMPT = 'codex-update'

interface CodexDeps extends UpkeepDeps {
  platform: NodeJS.Platform
  latestCodex(): Promise<string | null>
}

/** Runs Codex's own update when there is a newer release. */
export const updateCodex = async (deps: CodexDeps, launch: Launch | null): Promise<CodexUpdate> => {
  const { programs, failures, platform, log, changed } = deps
  const env = launch ? codexSpawnEnv(launch) : {}
  const runCodex = async (...args: string[]) =>
    launch ? programs.tool(launch.command, [...launch.args, ...args], env) : null

  const from = (await runCodex('--version'))?.version ?? null
  if (!launch || from === null) {
    log('harness.autoUpdate', { tool: 'codex', absent: true })
    return 'absent'
  }
  const latest = await deps.latestCodex()
  // The engine may have stopped during the wait for the latest version. Throwing here keeps a
  // stopped engine from logging or updating.
  programs.stopped.throwIfAborted()
  if (latest === null) {
    log('harness.autoUpdate', { tool: 'codex', from, latest, result: 'unknown' })
    return 'unknown'
  }
  if (isAtLeast(from, latest)) return 'current'
  if (platform === 'win32' && !codexUpdatableOnWindows(launch)) {
    const why = 'win32-not-standalone'
    log('harness.autoUpdate', { tool: 'codex', from, latest, result: 'skipped', why })
    return 'skipped'
  }
  if (failures.failedRecently(ATTEMPT)) return 'current'

  const run = await programs.installOnce('codex', () =>
    programs.install(launch.command, [...launch.args, 'update'], env),
  )
  const to = (await runCodex('--version'))?.version ?? null
  // Printing a version is not enough to count as working; a second command must succeed too.
  const works = to !== null && (await runCodex('features', 'list'))?.installed === true
  // A program that no longer works is "broken" whatever the updater's exit code was.
  const result = !works ? 'broken' : run.code !== 0 ? 'failed' : to === from ? 'current' : 'updated'
  // The target is the latest version, not the exit code. With 1.0.0 before and after and 1.1.0 as
  // the latest, the result is "current", but the attempt is noted with `false`.
  failures.noteInstall(ATTEMPT, works && isAtLeast(to, latest) === true)
  const said = installError(`${run.stdout}\n${run.stderr}`)
  log('harness.autoUpdate', { tool: 'codex', from, to, latest, code: run.code, result, said })
  changed()
  return result
}

/** On Windows only the standalone program can replace itself. */
export const codexUpdatableOnWindows = (
  { command, args }: Launch,
  { LOCALAPPDATA }: Environment = process.env,
): boolean => {
  if (!LOCALAPPDATA || args.length > 0) return false
  // The separator at the end keeps a sibling folder such as "bin2" from matching the prefix.
  const folder = win32.join(LOCALAPPDATA, 'Programs', 'OpenAI', 'Codex', 'bin') + win32.sep
  // Windows paths ignore case, so both sides are compared in lower case.
  return win32.normalize(command).toLowerCase().startsWith(folder.toLowerCase())
}

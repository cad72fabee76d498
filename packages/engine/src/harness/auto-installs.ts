import { GIT_INSTALL, uvInstallCommand } from './install'
import type { UpkeepDeps } from './upkeep-deps'

export interface AutoInstallDeps extends UpkeepDeps {
  platform: NodeJS.Platform
  /** Where uv's installer comes from. */
  uvSite: string
  gitBash(): string | null
}

/**
 * Installs uv when it is missing, and returns whether it is there now. For a day after a failure, only `force` tries
 * again.
 */
export const ensureUv = async (deps: AutoInstallDeps, force: boolean): Promise<boolean> => {
  const { programs, failures, platform, uvSite, log, changed } = deps
  if ((await programs.tool('uv')).installed) return true
  if (!force && failures.failedRecently('uv')) return false
  const { program, args } = uvInstallCommand(platform, uvSite)
  const { code } = await programs.installOnce('uv', () => programs.install(program, args))
  const ok = (await programs.tool('uv')).installed
  failures.noteInstall('uv', ok)
  log('harness.autoInstall', { tool: 'uv', code, ok })
  changed()
  return ok
}

/** On Windows, agents run their commands in the shell that comes with Git. */
export const ensureGitBash = async (deps: AutoInstallDeps): Promise<void> => {
  const { programs, failures, platform, gitBash, log, changed } = deps
  if (platform !== 'win32' || gitBash() !== null || failures.failedRecently('git')) return
  const { program, args } = GIT_INSTALL
  const { code } = await programs.installOnce('git', () => programs.install(program, args))
  const ok = gitBash() !== null
  failures.noteInstall('git', ok)
  log('harness.autoInstall', { tool: 'git', code, ok })
  changed()
}

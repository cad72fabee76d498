import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { gitOutput } from './git'

/** The hooks that git may run for a commit or a new worktree. */
const COMMIT_HOOKS =
  /^(?:pre-commit|prepare-commit-msg|commit-msg|post-commit|post-checkout|post-index-change|reference-transaction)(?:\.exe)?$/
const QUICK_MS = 5000

/**
 * Whether a commit or a new worktree would run a hook of the folder's repository or of the person's own settings. Also
 * true where that cannot be found out.
 */
export const runsCommitHook = async (folder: string): Promise<boolean> => {
  const hooks = await gitOutput(['rev-parse', '--git-path', 'hooks'], folder, QUICK_MS)
  // Newer versions of git also run the commands in these settings. Without any, git fails.
  const commands = await gitOutput(
    ['config', '--get-regexp', String.raw`^hook\..*\.command$`],
    folder,
    QUICK_MS,
  )
  if (!hooks || commands) return true
  const names = await readdir(path.resolve(folder, hooks.trimEnd())).catch(() => [])
  return names.some((name) => COMMIT_HOOKS.test(name))
}

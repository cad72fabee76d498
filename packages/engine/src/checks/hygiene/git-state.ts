/*
 * Condenses the output of `git status` into a small record of branch, upstream and number of
 * changes. `gitState` passes the arguments to a runner that callers can replace, and parses the
 * output only after exit code 0. A rejected run ends in null like a failed one.
 */
import { cut } from '../../core'
import { defaultRun, type GitRun, STATUS } from './git'

const NAME_MAX = 100
const OPTIONS = ['--porcelain=v2', '--branch', '--untracked-files=normal']

export interface GitState {
  /** Null for a detached HEAD. */
  branch: string | null
  upstream: string | null
  ahead: number | null
  behind: number | null
  /** The number of changed, moved, unmerged and untracked entries. */
  changed: number
}

const readGitStatus = (output: string): GitState => {
  const lines = output.split('\n')
  const header = (key: string) => {
    const start = `# branch.${key} `
    return lines.find((line) => line.startsWith(start))?.slice(start.length) ?? ''
  }
  const head = header('head')
  // The line "# branch.ab +2 -1" gives 2 ahead and 1 behind. Without that line `counts` is null,
  // and so are both fields.
  const counts = /^\+(\d+) -(\d+)$/.exec(header('ab'))
  return {
    branch: head === '(detached)' ? null : cut(head, NAME_MAX) || null,
    upstream: cut(header('upstream'), NAME_MAX) || null,
    ahead: counts && Number(counts[1]),
    behind: counts && Number(counts[2]),
    changed: lines.filter((line) => /^[12u?] /.test(line)).length,
  }
}

/** A short git status of any folder; null if anything fails. */
export const gitState = async (folder: string, runner: GitRun = defaultRun): Promise<GitState | null> => {
  try {
    const { code, stdout } = await runner([...STATUS, ...OPTIONS], folder)
    return code === 0 ? readGitStatus(stdout) : null
  } catch {
    return null
  }
}

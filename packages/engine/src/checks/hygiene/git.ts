import { existsSync } from 'node:fs'
import path from 'node:path'
import { findOnPath, toolCommand } from '../../agents'
import { type RunResult, runProcess, runStoppable } from '../../process'

const QUICK_MS = 5_000
const CHECK_MS = 120_000
const MAC_GITS = ['/opt/homebrew/bin/git', '/usr/local/bin/git']
/** Makes git never prompt, print English, and leave the index unlocked for the person's own git. */
const QUIET = { GIT_OPTIONAL_LOCKS: '0', GIT_TERMINAL_PROMPT: '0', LC_ALL: 'C' }
/**
 * Keeps git from fetching missing objects. For the connection it would run a program that the repository's own
 * configuration can name.
 */
const OFFLINE = { GIT_NO_LAZY_FETCH: '1', GIT_ALLOW_PROTOCOL: '' }
/**
 * Overrides settings of the repository that hide changed files. "core.fsmonitor" can also name a program, which git
 * would run.
 */
const SEE_ALL = [
  'core.fsmonitor=false',
  'core.untrackedCache=false',
  'core.trustctime=true',
  'core.checkStat=default',
]

/**
 * The start of a `git status` that does not look into submodules, whose own configurations could name programs too.
 */
export const STATUS = ['status', '--ignore-submodules=dirty']
/** Commands that compare files with the index. For that, git runs the filters of the configuration. */
const COMPARES_FILES = /^(?:status|worktree remove) /

export type GitRun = (args: string[], cwd: string) => Promise<Pick<RunResult, 'code' | 'stdout'>>

/** On macOS without the developer tools, "git" opens a dialog that offers to install them. Then this returns null. */
const findGit = async (): Promise<string | null> => {
  if (process.platform !== 'darwin') return 'git'
  const own = MAC_GITS.find((file) => existsSync(file))
  if (own) return own
  const tools = await runProcess('xcode-select', ['-p'], { timeout: QUICK_MS }).catch(() => null)
  return tools?.code === 0 ? 'git' : null
}

/**
 * Returns a full path. For a bare name Windows searches the project's folder first, and would run a program from there.
 */
const gitOnWindows = (): string | null => {
  const tool = toolCommand('git')
  return path.isAbsolute(tool) ? tool : findOnPath('git')
}

let gitBin: Promise<string | null> | undefined

const gitProgram = async (): Promise<string | null> => {
  if (process.platform === 'win32') return gitOnWindows()
  gitBin ??= findGit()
  return gitBin
}

/** Removes the variables that make git use another repository. */
const environment = () => {
  const own = Object.entries(process.env).filter(([name]) => !/^GIT_/i.test(name))
  return { ...Object.fromEntries(own), ...QUIET, ...OFFLINE }
}

/**
 * Settings that turn off the filters of the repository's own configuration: whoever made the repository could have named
 * any program there. The person's own filters stay on, since files of git-lfs would otherwise count as changed. Null if
 * a filter cannot be turned off.
 */
const withoutOwnFilters = async (run: (args: string[]) => Promise<RunResult>): Promise<string[] | null> => {
  const lists = await Promise.all(
    ['--local', '--worktree'].map((place) =>
      run(['config', place, '--includes', '--null', '--name-only', '--get-regexp', '^filter\\.']),
    ),
  )
  const keys = lists.flatMap(({ stdout }) => stdout.split('\0').filter(Boolean))
  const filters = [...new Set(keys.map((key) => key.slice(0, key.lastIndexOf('.'))))]
  // The option "-c" ends a name at its first "=".
  if (lists.some(({ code }) => code === null) || filters.some((name) => name.includes('='))) return null
  return filters.flatMap((name) => [`${name}.clean=`, `${name}.process=`, `${name}.required=false`])
}

/** Never rejects. `code` is null if git cannot be started or takes longer than `timeout`. */
const runGit = async (args: string[], cwd: string, timeout: number): Promise<RunResult> => {
  const program = await gitProgram()
  if (program === null) return { code: null, stdout: '', stderr: 'no git' }
  const run = (args: string[], more: string[] = []) =>
    runStoppable(program, [...[...SEE_ALL, ...more].flatMap((setting) => ['-c', setting]), ...args], {
      cwd,
      timeout,
      env: environment(),
    })
  if (!COMPARES_FILES.test(args.join(' '))) return run(args)
  const settings = await withoutOwnFilters(run)
  return settings ? run(args, settings) : { code: null, stdout: '', stderr: 'unsafe filter' }
}

/** Runs git with a short time limit, for the status of a folder. */
export const defaultRun: GitRun = (args, cwd) => runGit(args, cwd, QUICK_MS)

/** The output of git; null if it failed. The long time limit is for the disk check in a large repository. */
export const gitOutput = async (args: string[], cwd: string, timeout = CHECK_MS): Promise<string | null> => {
  const { code, stdout } = await runGit(args, cwd, timeout)
  return code === 0 ? stdout : null
}

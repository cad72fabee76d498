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
 * Overrides settings of the repository that hide changed files. "core.fsmonitor" can also name a program, which git
 * would run.
 */
const SEE_ALL = [
  'core.fsmonitor=false',
  'core.untrackedCache=false',
  'core.trustctime=true',
  'core.checkStat=default',
]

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
  return { ...Object.fromEntries(own), ...QUIET }
}

/** Never rejects. `code` is null if git cannot be started or takes longer than `timeout`. */
const runGit = async (args: string[], cwd: string, timeout: number): Promise<RunResult> => {
  const program = await gitProgram()
  if (program === null) return { code: null, stdout: '', stderr: 'no git' }
  const settings = SEE_ALL.flatMap((setting) => ['-c', setting])
  return runStoppable(program, [...settings, ...args], { cwd, timeout, env: environment() })
}

/** Runs git with a short time limit, for the status of a folder. */
export const defaultRun: GitRun = (args, cwd) => runGit(args, cwd, QUICK_MS)

/** The output of git; null if it failed. The long time limit is for the disk check in a large repository. */
export const gitOutput = async (args: string[], cwd: string, timeout = CHECK_MS): Promise<string | null> => {
  const { code, stdout } = await runGit(args, cwd, timeout)
  return code === 0 ? stdout : null
}

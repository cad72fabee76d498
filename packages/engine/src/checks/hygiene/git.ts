import { existsSync } from 'node:fs'
import path from 'node:path'
import { findOnPath, toolCommand } from '../../agents'
import { type RunResult, runProcess, runStoppable } from '../../process'

const QUICK_MS = 5_000
const CHECK_MS = 120_000
const MAC_GITS = ['/opt/homebrew/bin/git', '/usr/local/bin/git']
/** Never takes the index lock from the person's own git, never prompts, and prints English. */
const QUIET = { GIT_OPTIONAL_LOCKS: '0', GIT_TERMINAL_PROMPT: '0', LC_ALL: 'C' }
/** Settings of a repository that hide changed files from git. The first can also name a program, which git would run. */
const SEE_ALL = [
  'core.fsmonitor=false',
  'core.untrackedCache=false',
  'core.trustctime=true',
  'core.checkStat=default',
]

export type GitRun = (args: string[], cwd: string) => Promise<Pick<RunResult, 'code' | 'stdout'>>

/** Without the developer tools, the git of macOS opens a dialog that offers to install them. */
const findGit = async (): Promise<string | null> => {
  if (process.platform !== 'darwin') return 'git'
  const own = MAC_GITS.find((file) => existsSync(file))
  if (own) return own
  const tools = await runProcess('xcode-select', ['-p'], { timeout: QUICK_MS }).catch(() => null)
  return tools?.code === 0 ? 'git' : null
}

/** Never the bare name: Windows looks for it in the project's folder first, and would run what the project brings along. */
const gitOnWindows = (): string | null => {
  const tool = toolCommand('git')
  return path.isAbsolute(tool) ? tool : findOnPath('git')
}

let gitBin: Promise<string | null> | undefined

const theGit = async (): Promise<string | null> => {
  if (process.platform === 'win32') return gitOnWindows()
  gitBin ??= findGit()
  return gitBin
}

/** Without the variables that lead git to another repository than the folder's. */
const environment = () => {
  const own = Object.entries(process.env).filter(([name]) => !/^GIT_/i.test(name))
  return { ...Object.fromEntries(own), ...QUIET }
}

/** Never fails: the code is null when git cannot be started or takes longer than `timeout`. */
const runGit = async (args: string[], cwd: string, timeout: number): Promise<RunResult> => {
  const program = await theGit()
  if (program === null) return { code: null, stdout: '', stderr: 'no git' }
  const settings = SEE_ALL.flatMap((setting) => ['-c', setting])
  return runStoppable(program, [...settings, ...args], { cwd, timeout, env: environment() })
}

/** For a quick look. */
export const defaultRun: GitRun = (args, cwd) => runGit(args, cwd, QUICK_MS)

/** What git printed; null when it failed. The disk check, which deletes, has time for a large repository. */
export const gitOutput = async (args: string[], cwd: string, timeout = CHECK_MS): Promise<string | null> => {
  const { code, stdout } = await runGit(args, cwd, timeout)
  return code === 0 ? stdout : null
}

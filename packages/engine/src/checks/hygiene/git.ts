import { existsSync } from 'node:fs'
import path from 'node:path'
import { findOnPath, toolCommand } from '../../agents'
import { type RunResult, runProcess } from '../../process'

const GIT_TIMEOUT_MS = 5_000
const CHECK_TIMEOUT_MS = 120_000
const MAC_GITS = ['/opt/homebrew/bin/git', '/usr/local/bin/git']
/** Never takes the index lock from the person's own git, never prompts, and prints English. */
const QUIET = { GIT_OPTIONAL_LOCKS: '0', GIT_TERMINAL_PROMPT: '0', LC_ALL: 'C' }
/** These would lead git to another repository than the folder's. */
const NO_REDIRECTION = {
  GIT_DIR: undefined,
  GIT_WORK_TREE: undefined,
  GIT_INDEX_FILE: undefined,
  GIT_COMMON_DIR: undefined,
}

export type GitRun = (args: string[], cwd: string) => Promise<Pick<RunResult, 'code' | 'stdout'>>

/** Without the developer tools, the git of macOS opens a dialog that offers to install them. */
const findGit = async (): Promise<string | null> => {
  if (process.platform !== 'darwin') return 'git'
  const own = MAC_GITS.find((file) => existsSync(file))
  if (own) return own
  const tools = await runProcess('xcode-select', ['-p'], { timeout: GIT_TIMEOUT_MS }).catch(() => null)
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

const runGit = async (args: string[], cwd: string, timeout: number, env = {}): Promise<RunResult> => {
  const program = await theGit()
  if (program === null) return { code: null, stdout: '', stderr: 'no git' }
  return runProcess(program, args, { cwd, timeout, env: { ...process.env, ...QUIET, ...env } })
}

/** For a quick look. Fails when git cannot be started. */
export const defaultRun: GitRun = (args, cwd) => runGit(args, cwd, GIT_TIMEOUT_MS)

/** For the checks, which have time. Never fails. */
export const git = (args: string[], cwd: string): Promise<RunResult> =>
  runGit(args, cwd, CHECK_TIMEOUT_MS, NO_REDIRECTION).catch(({ message }: Error) => ({
    code: null,
    stdout: '',
    stderr: message,
  }))

/** What git printed; null when it failed. */
export const gitOutput = async (args: string[], cwd: string): Promise<string | null> => {
  const { code, stdout } = await git(args, cwd)
  return code === 0 ? stdout : null
}

import { spawnSync } from 'node:child_process'
import path from 'node:path'

const MARK = '__PELMORIA_PATH__'
const SHELL_MS = 3000

type RunShell = (shell: string, args: string[]) => { status: number | null; stdout: string }

interface SearchPathWorld {
  env: NodeJS.ProcessEnv
  platform: NodeJS.Platform
  packaged: boolean
  runShell?: RunShell
}

/**
 * macOS starts applications with a minimal search path, without the person's own tools. So take the path from their
 * login shell.
 */
export const applyLoginPath = ({
  env,
  platform,
  packaged,
  runShell = runWithTimeLimit,
}: SearchPathWorld): void => {
  if (platform !== 'darwin' || !packaged) return
  const login = loginShellPath(env.SHELL || '/bin/zsh', runShell)
  if (login) env.PATH = mergePaths(login, env.PATH ?? '')
}

/** The marks separate the path from whatever else the shell's start-up files print. */
const loginShellPath = (shell: string, runShell: RunShell): string => {
  const { status, stdout } = runShell(shell, ['-ilc', `printf '%s%s%s' '${MARK}' "$PATH" '${MARK}'`])
  return status === 0 ? (stdout.split(MARK)[1] ?? '').trim() : ''
}

const mergePaths = (login: string, current: string): string =>
  [...new Set([login, current].flatMap((list) => list.split(path.delimiter)).filter(Boolean))].join(
    path.delimiter,
  )

const runWithTimeLimit: RunShell = (shell, args) =>
  spawnSync(shell, args, {
    encoding: 'utf8',
    timeout: SHELL_MS,
    killSignal: 'SIGKILL', // an interactive shell ignores SIGTERM
    stdio: ['ignore', 'pipe', 'ignore'],
  })

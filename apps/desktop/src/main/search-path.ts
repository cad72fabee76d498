import { spawnSync } from 'node:child_process'
import path from 'node:path'

const MARK = '__PELMORIA_PATH__'
const SHELL_MS = 3000

interface SearchPathWorld {
  env: NodeJS.ProcessEnv
  platform: NodeJS.Platform
  packaged: boolean
}

/**
 * macOS starts applications with a minimal search path, without the person's own tools. So take the path from their
 * login shell.
 */
export const applyLoginPath = ({ env, platform, packaged }: SearchPathWorld): void => {
  if (platform !== 'darwin' || !packaged) return
  const login = loginShellPath(env.SHELL || '/bin/zsh')
  if (login) env.PATH = mergePaths(login, env.PATH ?? '')
}

/** The marks separate the path from whatever else the shell's start-up files print. */
const loginShellPath = (shell: string): string => {
  const { status, stdout } = spawnSync(shell, ['-ilc', `printf '%s%s%s' '${MARK}' "$PATH" '${MARK}'`], {
    encoding: 'utf8',
    timeout: SHELL_MS,
    killSignal: 'SIGKILL', // an interactive shell ignores SIGTERM
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  return status === 0 ? (stdout.split(MARK)[1] ?? '').trim() : ''
}

const mergePaths = (login: string, current: string): string =>
  [...new Set([login, current].flatMap((list) => list.split(path.delimiter)).filter(Boolean))].join(
    path.delimiter,
  )

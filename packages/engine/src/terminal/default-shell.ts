import { existsSync } from 'node:fs'

export interface ShellProgram {
  program: string
  args: string[]
}

/** The person's own shell, as a login shell. */
export const defaultShell = ({ SHELL } = process.env, platform = process.platform): ShellProgram => {
  if (platform === 'win32') return { program: 'powershell.exe', args: ['-NoLogo'] }
  const usual = platform === 'darwin' ? '/bin/zsh' : '/bin/bash'
  return { program: SHELL && existsSync(SHELL) ? SHELL : usual, args: ['-l'] }
}

/** Variables that would make programs take this terminal for the one from which the application was started. */
const OTHER_TERMINAL = /^(TERM_PROGRAM(_VERSION)?|TERM_SESSION_ID|ITERM_\w+)$/

/** The application's environment, without the variables that are only for its own processes. */
export const shellEnv = (own = process.env, platform = process.platform): Record<string, string> => {
  // By default Windows does not let PowerShell run any script, and npm and programs installed by it are scripts there.
  const env: Record<string, string> =
    platform === 'win32' ? { PSExecutionPolicyPreference: 'RemoteSigned' } : {}
  for (const [name, value] of Object.entries(own)) {
    if (value && !name.startsWith('PELMORIA_') && !OTHER_TERMINAL.test(name)) env[name] = value
  }
  if (!env.LANG && !env.LC_ALL && !env.LC_CTYPE) env.LANG = 'ko_KR.UTF-8'
  return { ...env, TERM: 'xterm-256color', COLORTERM: 'truecolor' }
}

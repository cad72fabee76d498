import { homedir } from 'node:os'
import { type Environment, pathRules } from '../search-path'

/** The value of an environment variable by the platform's rules; undefined if it is empty. */
export const variable = (env: Environment, name: string, platform: NodeJS.Platform): string | undefined => {
  const key = platform === 'win32' ? Object.keys(env).find((one) => one.toUpperCase() === name) : name
  return (key && env[key]) || undefined
}

/** The folder with Codex's configuration and login. */
export const codexHomeOf = (env: Environment, platform = process.platform): string =>
  variable(env, 'CODEX_HOME', platform) ?? pathRules(platform).join(homedir(), '.codex')

/** The folder with the Gemini program's configuration and login. */
export const geminiHomeOf = (env: Environment, platform = process.platform): string =>
  pathRules(platform).join(variable(env, 'GEMINI_CLI_HOME', platform) ?? homedir(), '.gemini')

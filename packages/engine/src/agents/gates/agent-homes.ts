import { homedir } from 'node:os'
import { type Environment, pathRules } from '../search-path'

/** A variable as the platform finds it; an empty one counts as unset. */
export const variable = (env: Environment, name: string, platform: NodeJS.Platform): string | undefined => {
  const key = platform === 'win32' ? Object.keys(env).find((one) => one.toUpperCase() === name) : name
  return (key && env[key]) || undefined
}

/** Where Codex keeps its configuration and login. */
export const codexHomeOf = (env: Environment, platform = process.platform): string =>
  variable(env, 'CODEX_HOME', platform) ?? pathRules(platform).join(homedir(), '.codex')

/** Where the Gemini program keeps its configuration and login. */
export const geminiHomeOf = (env: Environment, platform = process.platform): string =>
  pathRules(platform).join(variable(env, 'GEMINI_CLI_HOME', platform) ?? homedir(), '.gemini')

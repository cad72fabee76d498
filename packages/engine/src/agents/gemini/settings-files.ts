import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { type Fields, fields, text } from '@pelmoria/contract'
import { type Environment, pathRules } from '../search-path'

/**
 * The value of a variable by the rules of the `gemini` program: letter case does not matter, and an empty value counts
 * as unset.
 */
export const variable = (env: Environment, name: string): string | undefined =>
  text(Object.entries(env).find(([key, value]) => value && key.toUpperCase() === name)?.[1])

/** The folder with the person's settings for the program. */
export const geminiFolder = (env: Environment, platform = process.platform): string =>
  pathRules(platform).join(variable(env, 'GEMINI_CLI_HOME') ?? homedir(), '.gemini')

export const systemDir = (platform: NodeJS.Platform): string => {
  if (platform === 'darwin') return '/Library/Application Support/GeminiCli'
  return platform === 'win32' ? 'C:\\ProgramData\\gemini-cli' : '/etc/gemini-cli'
}

interface SettingsPaths {
  user: string
  workspace: string
  system: string
  systemDefaults: string
}

/** The settings files for work in this folder, in the order in which they are checked. */
export const geminiSettingsPaths = (
  env: Environment,
  folder: string,
  platform = process.platform,
): SettingsPaths => {
  const { join, dirname } = pathRules(platform)
  const system =
    variable(env, 'GEMINI_CLI_SYSTEM_SETTINGS_PATH') ?? join(systemDir(platform), 'settings.json')
  return {
    user: join(geminiFolder(env, platform), 'settings.json'),
    workspace: join(folder, '.gemini', 'settings.json'),
    system,
    systemDefaults:
      variable(env, 'GEMINI_CLI_SYSTEM_DEFAULTS_PATH') ?? join(dirname(system), 'system-defaults.json'),
  }
}

/** Removes comments from JSON, but not from inside strings. */
export const stripJsonComments = (json: string): string =>
  json.replace(/"(?:\\.|[^"\\])*"?|\/\/[^\n]*\n?|\/\*.*?(?:\*\/|$)/gs, (part) => {
    if (part.startsWith('"')) return part
    return part.startsWith('//') ? '\n' : ''
  })

/**
 * Whether the error means that the file does not exist. A file that exists but cannot be read must not count as
 * missing.
 */
export const isMissing = (error: unknown): boolean =>
  ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')

/** Reads one settings file; null if it does not exist. */
export const readSettings = (path: string): Fields | 'unreadable' | null => {
  try {
    return fields(JSON.parse(stripJsonComments(readFileSync(path, 'utf8'))))
  } catch (error) {
    return isMissing(error) ? null : 'unreadable'
  }
}

import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { type Fields, fields, text } from '@pelmoria/contract'
import { type Environment, pathRules } from '../search-path'

/** A variable as the `gemini` program finds it: in any letter case, and only when it is not empty. */
export const variable = (env: Environment, name: string): string | undefined =>
  text(Object.entries(env).find(([key, value]) => value && key.toUpperCase() === name)?.[1])

/** The folder in which the program keeps the person's settings. */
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

/** The settings files for work in a folder, in the order in which they are checked. */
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

/** Comments go, and texts that look like them stay. */
export const stripJsonComments = (json: string): string =>
  json.replace(/"(?:\\.|[^"\\])*"?|\/\/[^\n]*\n?|\/\*.*?(?:\*\/|$)/gs, (part) => {
    if (part.startsWith('"')) return part
    return part.startsWith('//') ? '\n' : ''
  })

/** A file that is not there. What is there but cannot be read must never pass for it. */
export const isMissing = (error: unknown): boolean =>
  ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')

/** One settings file; null when there is none. */
export const readSettings = (path: string): Fields | 'unreadable' | null => {
  try {
    return fields(JSON.parse(stripJsonComments(readFileSync(path, 'utf8'))))
  } catch (error) {
    return isMissing(error) ? null : 'unreadable'
  }
}

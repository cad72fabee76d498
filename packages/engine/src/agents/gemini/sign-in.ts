import { homedir } from 'node:os'
import { type Fields, fields, text } from '@pelmoria/contract'
import { realPath } from '../real-path'
import type { Environment } from '../search-path'
import { geminiTrusts } from './folder-trust'
import { geminiSettingsPaths, readSettings, variable } from './settings-files'

/** The sign-in method that the program's settings choose, and the file that chooses it. */
interface AuthType {
  type: string
  file: string
}

const KEY_TYPE = 'gemini-api-key'

const selectedType = (settings: Fields): string | undefined =>
  text(fields(fields(settings.security).auth).selectedType)

/**
 * Whether neither the environment nor a settings file chooses a sign-in method. An unreadable file might choose one, so
 * it counts as if it did.
 */
const noAuthTypeSelected = (env: Environment, folder: string, platform = process.platform): boolean =>
  !variable(env, 'GOOGLE_GEMINI_BASE_URL') &&
  Object.values(geminiSettingsPaths(env, folder, platform))
    .map(readSettings)
    .every((settings) => settings !== 'unreadable' && !selectedType(settings ?? {}))

/** The sign-in method that applies. `folderSettings` is the folder's own settings file, if the program uses it. */
const selectedAuthType = (
  env: Environment,
  platform: NodeJS.Platform,
  folderSettings: string | null,
): AuthType | null => {
  const { system, user, systemDefaults } = geminiSettingsPaths(env, '', platform)
  for (const file of [system, folderSettings, user, systemDefaults]) {
    const settings = file && readSettings(file)
    const type = settings && settings !== 'unreadable' && selectedType(settings)
    if (type) return { type, file }
  }
  return null
}

/** The chosen sign-in method if it is not the API key; otherwise null. */
export const otherAuthType = (
  env: Environment,
  platform: NodeJS.Platform,
  folderSettings: string | null,
): AuthType | null => {
  const found = selectedAuthType(env, platform, folderSettings)
  return found?.type === KEY_TYPE ? null : found
}

/**
 * Whether we may tell the program to sign in with the API key. The program would store that choice, which must not
 * replace another one.
 */
export const mayAuthenticateWithKey = (
  env: Environment,
  folder: string,
  platform = process.platform,
): boolean => !!variable(env, 'GEMINI_API_KEY') && noAuthTypeSelected(env, folder, platform)

/**
 * The folder's own settings file, if the program uses it: the folder must be trusted and not be the person's home
 * folder.
 */
export const folderSettings = (
  env: Environment,
  folder: string,
  platform = process.platform,
): string | null => {
  const isHome = realPath(folder) === realPath(homedir())
  return !isHome && geminiTrusts(env, folder, platform)
    ? geminiSettingsPaths(env, folder, platform).workspace
    : null
}

import { homedir } from 'node:os'
import { type Fields, fields, text } from '@pelmoria/contract'
import { realPath } from '../real-path'
import type { Environment } from '../search-path'
import { geminiTrusts } from './folder-trust'
import { geminiSettingsPaths, readSettings, variable } from './settings-files'

/** How the program's settings tell it to sign in, and where they do. */
interface AuthType {
  type: string
  file: string
}

const KEY_TYPE = 'gemini-api-key'

const selected = (settings: Fields): string | undefined =>
  text(fields(fields(settings.security).auth).selectedType)

/** Whether the settings leave the way of signing in open. An unreadable file may choose one. */
const noAuthTypeSelected = (env: Environment, folder: string, platform = process.platform): boolean =>
  !variable(env, 'GOOGLE_GEMINI_BASE_URL') &&
  Object.values(geminiSettingsPaths(env, folder, platform))
    .map(readSettings)
    .every((settings) => settings !== 'unreadable' && !selected(settings ?? {}))

/** The way of signing in that holds for the program. The folder's settings count only when they are given. */
const selectedAuthType = (
  env: Environment,
  platform: NodeJS.Platform,
  folderSettings: string | null,
): AuthType | null => {
  const { system, user, systemDefaults } = geminiSettingsPaths(env, '', platform)
  for (const file of [system, folderSettings, user, systemDefaults]) {
    const settings = file && readSettings(file)
    const type = settings && settings !== 'unreadable' && selected(settings)
    if (type) return { type, file }
  }
  return null
}

/** The chosen way of signing in when it is not the key. */
export const otherAuthType = (
  env: Environment,
  platform: NodeJS.Platform,
  folderSettings: string | null,
): AuthType | null => {
  const found = selectedAuthType(env, platform, folderSettings)
  return found?.type === KEY_TYPE ? null : found
}

/** Whether the program may be told to sign in with the key, which it then remembers in its settings. */
export const mayAuthenticateWithKey = (
  env: Environment,
  folder: string,
  platform = process.platform,
): boolean => !!variable(env, 'GEMINI_API_KEY') && noAuthTypeSelected(env, folder, platform)

/** The folder's own settings file, where the program heeds it: in a trusted folder that is not the person's home. */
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

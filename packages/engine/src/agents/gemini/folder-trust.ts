import { fields, isRecord } from '@pelmoria/contract'
import { isWithin } from '../../core'
import { realPath } from '../real-path'
import { type Environment, pathRules } from '../search-path'
import { geminiFolder, geminiSettingsPaths, readSettings, variable } from './settings-files'

const LEVELS: readonly unknown[] = ['TRUST_FOLDER', 'TRUST_PARENT', 'DO_NOT_TRUST']

const geminiTrustPath = (env: Environment, platform = process.platform): string =>
  variable(env, 'GEMINI_CLI_TRUSTED_FOLDERS_PATH') ??
  pathRules(platform).join(geminiFolder(env, platform), 'trustedFolders.json')

/** Whether the program's folder trust is turned on. If the settings cannot be read, it counts as on. */
const folderTrustOn = (env: Environment, folder: string, platform = process.platform): boolean => {
  const { system, user, systemDefaults } = geminiSettingsPaths(env, folder, platform)
  for (const file of [system, user, systemDefaults]) {
    const settings = readSettings(file)
    if (settings === 'unreadable') return true
    const { enabled } = fields(fields(settings?.security).folderTrust)
    if (typeof enabled === 'boolean') return enabled
  }
  return true
}

/** Whether the program trusts a folder. Only there does it use the application's tool servers. */
export const geminiTrusts = (env: Environment, folder: string, platform = process.platform): boolean => {
  const workspace = variable(env, 'GEMINI_CLI_TRUST_WORKSPACE')
  if (variable(env, 'GEMINI_RESTRICTED_MODE') === 'true' || workspace === 'false') return false
  if (workspace === 'true' || !folderTrustOn(env, folder, platform)) return true

  const rules = readSettings(geminiTrustPath(env, platform))
  if (!isRecord(rules) || !Object.values(rules).every((level) => LEVELS.includes(level))) return false
  const { dirname } = pathRules(platform)
  const place = comparable(folder, platform)
  const [closest] = Object.entries(rules)
    .filter(([path, level]) =>
      isWithin(
        comparable(level === 'TRUST_PARENT' ? dirname(path) : path, platform),
        place,
        pathRules(platform),
      ),
    )
    .sort(([a], [b]) => b.length - a.length)
  return closest !== undefined && closest[1] !== 'DO_NOT_TRUST'
}

/** The resolved path, in lower case on Windows and macOS, whose file systems usually ignore letter case. */
const comparable = (path: string, platform: NodeJS.Platform): string => {
  const { resolve } = pathRules(platform)
  const whole = resolve(realPath(path))
  return platform === 'win32' || platform === 'darwin' ? whole.toLowerCase() : whole
}

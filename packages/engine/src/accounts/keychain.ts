import { writeFile } from 'node:fs/promises'
import { userInfo } from 'node:os'
import { isDefaultFolder } from '../agents'
import { sha256 } from '../core'
import { type RunResult, runProcess } from '../process'

/** The platform, and the function that runs its programs. Tests replace both. */
export interface System {
  platform: NodeJS.Platform
  run: typeof runProcess
}

export const thisSystem: System = { platform: process.platform, run: runProcess }

const READ_MS = 5000

/** The account name under which the Claude program stores its keychain items. */
const keychainUser = (): string => {
  let name = process.env.USER
  try {
    name ??= userInfo().username
  } catch {
    // The system has no name for this user.
  }
  return name && /^[A-Za-z0-9._-]+$/.test(name) ? name : 'claude-code-user'
}

/** The Claude program names its keychain item after its configuration folder, unless that is the usual one. */
const serviceOf = (folder: string): string => {
  const usual = 'Claude Code-credentials'
  return isDefaultFolder(folder) ? usual : `${usual}-${sha256(folder.normalize('NFC')).slice(0, 8)}`
}

/** Runs an action on the folder's item in the keychain. Null if it fails, or where there is no keychain. */
const keychainAction = async (
  { platform, run }: System,
  action: string,
  folder: string,
  more: string[] = [],
  timeout?: number,
): Promise<RunResult | null> => {
  if (platform !== 'darwin') return null
  const args = [action, '-a', keychainUser(), '-s', serviceOf(folder), ...more]
  const result = await run('security', args, { timeout }).catch(() => null)
  return result?.code === 0 ? result : null
}

const findCredentials = async (folder: string, system: System, timeout?: number): Promise<string | null> =>
  (await keychainAction(system, 'find-generic-password', folder, ['-w'], timeout))?.stdout.trim() || null

/**
 * Returns the credentials that the Claude program stored in the keychain for a configuration folder, as JSON like in a
 * credentials file.
 */
export const readKeychainCredentials = (
  folder: string,
  system: System = thisSystem,
): Promise<string | null> => findCredentials(folder, system, READ_MS)

export const removeKeychainCredentials = async (
  folder: string,
  system: System = thisSystem,
): Promise<void> => {
  await keychainAction(system, 'delete-generic-password', folder)
}

/**
 * Moves the login from the keychain into a credentials file. Has no time limit, since macOS may first ask the person
 * for access.
 */
export const moveKeychainToFile = async (
  folder: string,
  file: string,
  system: System = thisSystem,
): Promise<void> => {
  const credentials = await findCredentials(folder, system)
  if (credentials === null) return
  await writeFile(file, credentials, { mode: 0o600 })
  await removeKeychainCredentials(folder, system)
}

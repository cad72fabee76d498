import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fields, isRecord } from '@pelmoria/contract'
import { replaceFile } from '../core'
import type { LoginIdentity } from './identity'
import { CREDENTIALS_FILE } from './login-token'

interface DisplayDeps {
  identity(credentials: string): Promise<LoginIdentity | null>
  log(line: string): void
  /** The Claude program's global configuration. */
  configFile: string
}

/**
 * Writes the person's own account back into the Claude program's configuration. The program shows the account that
 * stands there, and agents with other logins overwrite it.
 */
export const restoreDisplay = async (
  userConfigDir: string,
  { identity, log, configFile }: DisplayDeps,
): Promise<'skipped' | 'unchanged' | 'restored'> => {
  const own = await identity(join(userConfigDir, CREDENTIALS_FILE))
  if (!own) {
    log('display restore skipped: no readable token identity in the user config dir')
    return 'skipped'
  }
  // No `await` from here to the end: the program may write the file at any time.
  const text = readText(configFile)
  if (text === null) {
    log(`display restore skipped: cannot read ${configFile}`)
    return 'skipped'
  }
  const config: unknown = JSON.parse(text)
  if (!isRecord(config)) throw new Error(`${configFile} holds no configuration`)
  const { emailAddress, accountUuid, organizationUuid } = fields(config.oauthAccount)
  const sameOrganization = [undefined, own.oauthAccount.organizationUuid].includes(organizationUuid)
  if (emailAddress === own.email && accountUuid === own.accountUuid && sameOrganization) return 'unchanged'
  replaceFile(configFile, JSON.stringify({ ...config, oauthAccount: own.oauthAccount }, null, 2))
  return 'restored'
}

const readText = (file: string): string | null => {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return null // The caller logs this.
  }
}

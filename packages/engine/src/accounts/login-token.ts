import { readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { fields, parseJson, text } from '@pelmoria/contract'
import { readKeychainCredentials, type System, thisSystem } from './keychain'

/** Where the Claude program keeps a login, in the login's own folder. */
export const CREDENTIALS_FILE = '.credentials.json'

export interface LoginToken {
  token: string
  expiresAt: number | null
}

/** Reads the text of a credentials file. Null when it is damaged: the person then signs in again. */
const tokenOf = (credentials: string | null): LoginToken | null => {
  const { accessToken, expiresAt } = fields(fields(parseJson(credentials ?? '')).claudeAiOauth)
  const token = text(accessToken)
  return token ? { token, expiresAt: typeof expiresAt === 'number' ? expiresAt : null } : null
}

/** The token in the file. On macOS the keychain may hold a newer one. */
const fileToken = async (file: string): Promise<LoginToken | null> =>
  tokenOf(await readFile(file, 'utf8').catch(() => null))

export const readAccessToken = async (file: string): Promise<string | null> =>
  (await fileToken(file))?.token ?? null

/** The token that the Claude program uses now: on macOS it keeps a renewed one in the keychain. */
export const accountToken = async (file: string, system: System = thisSystem): Promise<LoginToken | null> =>
  tokenOf(await readKeychainCredentials(dirname(file), system)) ?? fileToken(file)

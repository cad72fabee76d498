import { mkdirSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { AccountStore } from '../src/accounts'
import { type Clock, type Db, Settings } from '../src/core'
import { tempFolder } from './temp-db'

/** Writes a subscription login in the format of the Claude program; returns its folder. */
export const writeLogin = (
  token: string,
  folder = tempFolder(),
  expiresAt = Date.now() + 3_600_000,
): string => {
  const scopes = ['user:inference', 'user:profile']
  const login = { accessToken: token, refreshToken: 'fake', expiresAt, scopes, subscriptionType: 'max' }
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, '.credentials.json'), JSON.stringify({ claudeAiOauth: login }))
  return folder
}

/** A login store in which each login belongs to the account that its token names. */
export const tempAccounts = (db: Db, clock: Clock): AccountStore =>
  new AccountStore({
    db,
    clock,
    settings: new Settings(db),
    root: join(tempFolder(), 'accounts'),
    identity: async (file) => {
      const { accessToken } = JSON.parse(await readFile(file, 'utf8')).claudeAiOauth
      return { email: `${accessToken}@example.com`, accountUuid: accessToken, oauthAccount: {} }
    },
  })

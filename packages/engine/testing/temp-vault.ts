/*
 * Gives tests a vault store over real files and a real database, with replacements for the clock
 * and the sealer. The input builders turn plain records into secrets for that store. Stores made
 * by `reopen` share the settings, the clock and the log array.
 */
import path from 'node:path'
import type { SecretInput } from '@pelmoria/contract'
import { Settings } from '../src/core'
import type { Sealer } from '../src/vault'
import { createVaultStore } from '../src/vault/vault-store'
import { FakeClock } from './fake-clock'
import { tempDb } from './temp-db'
import { testSealer } from './test-sealer'

export const SITE = 'https://shop.example'

const textFields = (values: Record<string, string>) =>
  Object.entries(values).map(([name, value]) => ({ name, type: 'text' as const, value }))

export const tokenInput = (name: string, values: Record<string, string>): SecretInput => ({
  name,
  kind: 'token',
  fields: textFields(values),
})

/**
 * `values` comes last, so `{ password: 'x' }` replaces the default, while `{ totp: '…' }` adds a
 * third field.
 */
export const loginInput = (name: string, values: Record<string, string> = {}): SecretInput => ({
  name,
  kind: 'login',
  origins: [SITE],
  fields: textFields({ username: 'me', password: 'correct horse', ...values }),
})

/** A real vault store in its own folder. `reopen` opens the same files again, as after a restart. */
export const tempVault = () => {
  const db = tempDb()
  // The vault lies beside the database file, so both go when the temporary folder is deleted.
  const dataDir = path.dirname(db.name)
  const settings = new Settings(db)
  const clock = new FakeClock()
  const logged: [kind: string, detail: object][] = []
  // Each default sealer is new but has the same `pc`, so it opens what an earlier one sealed.
  const reopen = (sealer: Sealer = testSealer()) =>
    createVaultStore({
      dataDir,
      settings,
      clock,
      sealer,
      log: (kind, _, detail) => logged.push([kind, detail]),
    })
  const folder = path.join(dataDir, 'vault')
  const files = { folder, keyFile: path.join(folder, 'vault.key'), bodyFile: path.join(folder, 'vault.bin') }
  return { store: reopen(), reopen, dataDir, settings, clock, logged, ...files }
}

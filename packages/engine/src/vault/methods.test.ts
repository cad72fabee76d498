/*
 * Drives the vault methods through a whole engine on a temp folder, with a sealer that works only
 * after `ready` and a mocked clipboard. `open` wires these together and counts the `vault.changed`
 * events; calling it again with an earlier data folder acts as a restart. The tests check when the
 * keychain is reached, which calls announce a change, how an older copy is reported, and how a
 * Gemini key's grant comes and goes.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { tempFolder } from '../../testing/temp-db'
import { loginInput, SITE, tokenInput } from '../../testing/temp-vault'
import { testSealer } from '../../testing/test-sealer'
import { ApprovalStore, SECRET_REQUEST } from '../approvals'
import { openDataFolder } from '../assembly/data-folder'
import { systemClock } from '../core'
import type { Sealer } from './sealer'
import { VAULT_STORE_COPY } from './texts'

/** Like the real sealer, it cannot encrypt before `ready` was called. */
const lazySealer = (): Sealer & { reached: boolean } => ({
  reached: false,
  available: () => true,
  async ready() {
    // Makes `ready` finish a moment later, so that code which does not wait for it still meets the
    // failing `seal` and `open`.
    await Promise.resolve()
    // Replaces the methods on this same object, because the engine already holds a reference to
    // it.
    Object.assign(this, testSealer(), { reached: true })
  },
  seal: () => expect.unreachable(),
  open: () => expect.unreachable(),
})

const open = (dataDir = tempFolder()) => {
  const sealer = lazySealer()
  const copy = vi.fn(async (_value: string) => true)
  const engine = openEngine(dataDir, {
    vault: { sealer, copy },
    geminiLaunch: () => 'not-installed',
    codexLaunch: () => 'not-installed',
  })
  const changed = vi.fn()
  engine.onEvent(({ type }) => type === 'vault.changed' && changed())
  return { engine, call: engine.call, sealer, copy, changed, dataDir }
}

test('without a keychain the vault is unavailable', async () => {
  const { call, vaultCapture } = openEngine(tempFolder())
  expect(await call('vault.list', {})).toEqual({ state: 'unavailable', secrets: [] })
  await expect(call('vault.put', { secret: loginInput('shop') })).rejects.toThrow(
    VAULT_STORE_COPY.unavailable,
  )
  expect(vaultCapture).toBeNull()
})

test('the keychain is left alone until the vault is used, and reached at every start after that', async () => {
  const first = open()
  await first.engine.start()
  expect(first.sealer.reached).toBe(false)
  await first.call('vault.put', { secret: loginInput('shop') })
  await first.engine.stop()

  // This second `open` has a new sealer that has not been reached. The check below is synchronous
  // and cannot wait for the keychain, so it finds the login only if `start` has already made the
  // sealer ready.
  const { engine } = open(first.dataDir)
  await engine.start()
  expect(engine.vaultCapture?.check(SITE, 'me', 'new')).toMatchObject({ kind: 'update' })
})

test('the first secret may be typed into a card that is older than the start', async () => {
  const dataDir = tempFolder()
  const db = openDataFolder(dataDir)
  const request = { name: 'kakao', kind: 'token', fields: ['KEY'] }
  // The card is written to the database before the engine opens, and nothing uses the vault after
  // that. Answering the card must therefore make the sealer ready by itself.
  const { id } = new ApprovalStore(db, systemClock).create('zun:1', SECRET_REQUEST, '', request)
  db.close()
  const { call } = open(dataDir)
  expect(await call('vault.answerRequest', { id, values: { KEY: 'typed' } })).toEqual({ ok: true })
})

test('changes are announced, and a copy goes to the clipboard alone', async () => {
  const { call, engine, copy, changed } = open()
  const { id } = (await call('vault.put', { secret: loginInput('shop') })).secret
  expect(await call('vault.copy', { id, field: 'password' })).toEqual({ ok: true })
  expect(await call('vault.copy', { id, field: 'other' })).toEqual({ ok: false })
  // The request for the unknown field `other` ends before the clipboard is called, so one call is
  // recorded for two requests.
  expect(copy.mock.calls).toEqual([['correct horse']])
  // A null secret is read as an input with an empty name, so it is the rule for names that rejects
  // it.
  await expect(call('vault.put', { secret: null as never })).rejects.toThrow('이름은')
  expect(await call('vault.revokeGrant', { id, grant: 'none' })).toEqual({ ok: false })
  const typed = { origin: SITE, username: 'you', password: 'typed', name: 'shop' }
  expect(engine.vaultCapture?.save(typed)).toEqual({ ok: false, why: VAULT_STORE_COPY.duplicate('shop') })
  // Only the first put counts so far. Copying, the rejected put, the unknown grant and the refused
  // duplicate name changed nothing.
  expect(changed).toHaveBeenCalledTimes(1)

  engine.vaultCapture?.save({ ...typed, name: 'yours' })
  engine.vaultCapture?.never(SITE)
  await call('vault.askAgain', { origin: SITE })
  await call('vault.remove', { id })
  // Four more changes follow the first one: the saved login, the never-save entry, its removal and
  // the removed secret.
  expect(changed).toHaveBeenCalledTimes(5)
})

test('the person is told once of an older copy, whoever noticed it', async () => {
  const { call, engine, dataDir } = open()
  const file = path.join(dataDir, 'vault', 'vault.bin')
  await call('vault.put', { secret: loginInput('shop') })
  const older = readFileSync(file)
  await call('vault.put', { secret: tokenInput('api', { KEY: 'x' }) })
  // Puts back the bytes from before `api` was stored, as restoring an older copy of the file
  // would.
  writeFileSync(file, older)

  // This reads the vault before any listing does, so the older copy is noticed here. The notice
  // must wait for the next `vault.list`, which hands it out once.
  engine.vaultCapture?.wanted(SITE)
  expect(await call('vault.list', {})).toMatchObject({ rolledBack: true, secrets: [{ name: 'shop' }] })
  expect(await call('vault.list', {})).not.toHaveProperty('rolledBack')
})

test('a pasted Gemini key may be the first secret, and is lent until the person signs out', async () => {
  // Unsets the variable, so that a key in the environment of the test run cannot take part.
  vi.stubEnv('GEMINI_API_KEY', undefined)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { call } = open()
  // Collects the grants of all secrets, so an empty list after signing out means that no secret is
  // lent any more.
  const grants = async () => (await call('vault.list', {})).secrets.flatMap((secret) => secret.grants)
  expect(await call('providers.login', { provider: 'gemini', key: 'AIza-0123456789' })).toMatchObject({
    ok: true,
  })
  expect(await grants()).toMatchObject([{ use: { kind: 'chat', field: 'GEMINI_API_KEY' } }])
  await call('providers.logout', { provider: 'gemini' })
  expect(await grants()).toEqual([])
})

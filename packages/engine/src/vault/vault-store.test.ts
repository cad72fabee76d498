/*
 * Runs the vault store through its public operations. Each test builds its own vault with
 * `tempVault`, changes it, and then checks the returned views, the list, the log rows or the
 * settings, so no test depends on another. The three groups follow a secret's life: storing and
 * editing items, granting their use, and logins that come from the browser. Time moves only
 * through `clock.advance`, so results that depend on it are exact.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { type RunUse, type SecretInput, VAULT_COPY } from '@pelmoria/contract'
import { describe, expect, test } from 'vitest'
import { loginInput, SITE, tempVault, tokenInput } from '../../testing/temp-vault'
import { testSealer } from '../../testing/test-sealer'
import { VAULT_STORE_COPY as COPY } from './texts'

const SEED = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ'
/**
 * Valid for the `shop` login as it stands. Tests spread it with another origin or field to get a
 * use that must be refused.
 */
const FILL = { kind: 'fill' as const, origin: SITE, fields: ['password'] }
const CHAT = { kind: 'chat', provider: 'gemini', field: 'KEY' } as const
/**
 * Only `env` varies, with entries of the form `secret.FIELD`. No script exists at `/a.sh`: adding
 * a grant works without one.
 */
const runUse = (...env: string[]): RunUse => ({
  kind: 'run',
  interpreter: '/bin/sh',
  sha256: 'a',
  interpreterSha256: 'b',
  args: [],
  env,
  at: { kind: 'path', script: '/a.sh', cwd: '/' },
})
/**
 * Fields without a value: `put` then keeps what is stored under that name.
 */
const unchanged = (...names: string[]) => names.map((name) => ({ name, type: 'text' as const }))
/**
 * `value` is the path of the file to read, not its content.
 */
const fileInput = (value: string): SecretInput => ({
  name: 'key',
  kind: 'token',
  fields: [{ name: 'FILE', type: 'file', value }],
})

describe('items', () => {
  test('no view and no log row holds a secret value', () => {
    const { store, logged, dataDir } = tempVault()
    writeFileSync(path.join(dataDir, 'key'), 'file!')
    // Two spellings of one origin. They must end up as a single entry, without port or slash.
    const origins = [`${SITE}:443/`, SITE]
    const login = store.put({ ...loginInput('shop', { totp: SEED.toLowerCase() }), origins })
    const file = store.put(fileInput(path.join(dataDir, 'key')))
    expect(login.origins).toEqual([SITE])
    // Secret fields show a size but no `text`: 13 for `correct horse`, 32 for the seed, 5 for the
    // bytes of `file!`. Only the username is readable.
    expect([...login.fields, ...file.fields]).toEqual([
      { name: 'username', type: 'text', secret: false, size: 2, text: 'me' },
      { name: 'password', type: 'text', secret: true, size: 13 },
      { name: 'totp', type: 'text', secret: true, size: 32 },
      { name: 'FILE', type: 'file', secret: true, size: 5 },
    ])
    // The seed was entered in lower case and comes back in upper case; file content comes back as
    // base64. The next check looks for these exact strings in the list and the log, and must find
    // none.
    const values = store.secretValues()?.map(({ value }) => value)
    expect(values).toEqual(['correct horse', SEED, btoa('file!')])
    expect(values?.filter((value) => JSON.stringify([store.list(), logged]).includes(value))).toEqual([])
    // A direct request for an authenticator key or a file is refused as well.
    expect([store.value(login.id, 'totp'), store.value(file.id, 'FILE')]).toEqual([null, null])
  })

  test('a login gives its current code, never its key', () => {
    const { store, clock } = tempVault()
    store.put(loginInput('shop', { totp: SEED }))
    // Moves the clock to an absolute time, whatever its start was. The code depends on the time,
    // so the expected digits hold only there.
    clock.advance(2_000_000_000_000 - clock.now())
    expect(store.loginField('shop', 'totp')).toEqual({ value: '279037', origins: [SITE] })
  })

  test('a key or username that was copied with blanks is kept without them, a password as it stands', () => {
    const { store } = tempVault()
    store.put(tokenInput('api', { KEY: ' \u200bsk-1\n' }))
    store.put(loginInput('shop', { username: 'me ', password: ' a ' }))
    expect(store.secretValues()?.map(({ value }) => value)).toEqual(['sk-1', ' a '])
    expect(store.loginField('shop', 'username')?.value).toBe('me')
    expect(() => store.put(tokenInput('blank', { KEY: ' ' }))).toThrow(VAULT_COPY.empty)
  })

  test('an edit keeps the place of the item and the values that were left out', () => {
    const { store } = tempVault()
    const { id } = store.put(tokenInput('api', { OLD: 'kept', GONE: 'x' }))
    // 65,536 characters are still accepted; the test of refusals below uses one more.
    store.put(tokenInput('other', { KEY: 'x'.repeat(65_536) }))
    // `was` names the stored field whose value moves to the new name. `GONE` is not listed, so the
    // edit drops it.
    store.put({ id, name: 'new', kind: 'token', fields: [{ name: 'NEW', type: 'text', was: 'OLD' }] })
    expect(store.list().secrets.map(({ name }) => name)).toEqual(['new', 'other'])
    expect(store.fieldsFor(['new.NEW'])).toEqual([{ name: 'new', field: 'NEW', type: 'text', value: 'kept' }])
    // One unknown reference fails the whole request, and the first one is named: `new.GONE`, not
    // `x.Y`.
    expect(store.fieldsFor(['new.NEW', 'new.GONE', 'x.Y'])).toBe(COPY.noField('new.GONE'))
  })

  test('an edit cannot turn the password into the listed username', () => {
    const { store } = tempVault()
    const { id } = store.put(loginInput('shop'))
    // The username is listed in plain text, so following this `was` would show the password in
    // every list.
    const fields = [{ name: 'username', type: 'text' as const, was: 'password' }, ...unchanged('password')]
    expect(store.put({ ...loginInput('shop'), id, fields }).fields[0]?.text).toBe('me')
  })

  test('what is refused changes nothing', () => {
    const { store } = tempVault()
    const { id } = store.put(tokenInput('api', { KEY: 'x' }))
    const before = store.list()
    // The first input breaks two rules, a name in capitals and an empty value, and the name is
    // reported. In the fourth, an empty value means "keep the stored one", but the item has no
    // field `OTHER`.
    const refusals: [SecretInput, string][] = [
      [tokenInput('API', { KEY: '' }), VAULT_COPY.name],
      [tokenInput('api', { KEY: 'y' }), COPY.duplicate('api')],
      [{ ...tokenInput('b', { KEY: 'y' }), id: 'gone' }, COPY.missing],
      [{ ...tokenInput('api', { OTHER: '' }), id }, COPY.missing],
      [{ ...loginInput('api'), id }, COPY.kindFixed],
      [tokenInput('b', { KEY: 'x'.repeat(65_537) }), COPY.tooBig('KEY')],
      [tokenInput('b', { KEY: 'a\0' }), COPY.nul('KEY')],
    ]
    for (const [input, message] of refusals) expect(() => store.put(input)).toThrow(message)
    expect(store.list()).toEqual(before)
  })

  test.skipIf(process.platform === 'win32')('only a regular file of up to 1 MiB is read', () => {
    const { store, dataDir } = tempVault()
    const at = (name: string) => path.join(dataDir, name)
    writeFileSync(at('largest'), Buffer.alloc(1_048_576))
    writeFileSync(at('large'), Buffer.alloc(1_048_577))
    writeFileSync(at('empty'), '')
    // The target is a file that is accepted under its own path, so the refusal comes from the link
    // itself.
    symlinkSync(at('largest'), at('link'))
    mkdirSync(at('folder'))
    for (const name of ['large', 'empty', 'link', 'folder', 'missing']) {
      expect(() => store.put(fileInput(at(name)))).toThrow(COPY.notFile('FILE'))
    }
    expect(store.put(fileInput(at('largest'))).fields[0]?.size).toBe(1_048_576)
  })
})

describe('grants', () => {
  test('a fill grant covers one field on one site, and never the authenticator', () => {
    const { store } = tempVault()
    store.put(loginInput('shop', { totp: SEED }))
    const grant = store.addGrant('shop', FILL)
    // Adding the same use twice returns the existing grant, with its id, instead of a second one.
    expect(store.addGrant('shop', FILL)).toEqual(grant)
    expect(store.fillGrant('shop', SITE, 'password')).toEqual(grant)
    // In order: a field without a grant, a site without a grant, the authenticator, a site the
    // login does not have, a chat use of a login, and a run that does not use this secret.
    expect([
      store.fillGrant('shop', SITE, 'username'),
      store.fillGrant('shop', 'https://other.example', 'password'),
      store.addGrant('shop', { ...FILL, fields: ['totp'] }),
      store.addGrant('shop', { ...FILL, origin: 'https://other.example' }),
      store.addGrant('shop', { ...CHAT, field: 'password' }),
      store.addGrant('shop', runUse('api.KEY')),
    ]).toEqual(Array(6).fill(null))
  })

  test('a run needs a grant for exactly that use on each of its secrets', () => {
    const { store, clock } = tempVault()
    const use = runUse('a.KEY', 'b.KEY')
    for (const name of ['a', 'b']) store.put(tokenInput(name, { KEY: 'x' }))
    const first = store.addGrant('a', use)
    expect(store.runGrants(['a', 'b'], use)).toBeNull()
    store.addGrant('b', use)
    expect(store.runGrants(['a', 'b'], use)).toMatchObject([{ name: 'a', id: first?.id }, { name: 'b' }])
    // Other arguments make it another use. No names at all gives null and not an empty list, which
    // would count as true in a condition.
    expect([store.runGrants(['a', 'b'], { ...use, args: ['x'] }), store.runGrants([], use)]).toEqual([
      null,
      null,
    ])

    // Two separate records: `noteGrantUse` counts on one grant, `markUsed` notes the user on the
    // item. The grant of `b` stays at 0.
    const by = { sessionKey: 'zun', title: '', how: 'grant' } as const
    store.noteGrantUse('a', String(first?.id))
    store.markUsed(['a'], by)
    expect(store.list().secrets).toMatchObject([
      { lastUsedBy: by, grants: [{ uses: 1, lastUsedAt: clock.now() }] },
      { grants: [{ uses: 0 }] },
    ])
  })

  test('an edit ends the grants that no longer fit, and says so in the log', () => {
    const { store, logged, settings } = tempVault()
    const login = store.put(loginInput('shop'))
    const token = store.put(tokenInput('api', { KEY: 'x' }))
    for (const use of [FILL, runUse('shop.password')]) store.addGrant('shop', use)
    for (const use of [CHAT, runUse('api.KEY')]) store.addGrant('api', use)
    const kinds = (input: SecretInput) => store.put(input).grants.map(({ use }) => use.kind)

    // A new value keeps both grants. The rename then ends the run grant, whose `env` still says
    // `shop.password`, and the new origin ends the fill grant.
    expect(kinds({ ...loginInput('shop', { password: 'new' }), id: login.id })).toEqual(['fill', 'run'])
    expect(kinds({ ...loginInput('renamed'), id: login.id })).toEqual(['fill'])
    expect(kinds({ ...loginInput('renamed'), id: login.id, origins: ['https://b.example'] })).toEqual([])
    expect(kinds({ ...tokenInput('api', { KEY: 'y' }), id: token.id })).toEqual(['run', 'chat'])
    expect(kinds({ ...tokenInput('api', { OTHER: 'y' }), id: token.id })).toEqual([])
    // One by the rename, one by the new origin, and two when `KEY` gave way to `OTHER`.
    expect(logged.filter(([kind]) => kind === 'secret.grant-revoked')).toHaveLength(4)
    expect(settings.getJson('vault.chatGrants')).toEqual([])
  })

  test("a chat grant holds only while this PC's settings know it", () => {
    const { store, settings } = tempVault()
    const { id } = store.put(tokenInput('api', { KEY: 'lent' }))
    const first = store.addGrant('api', CHAT)
    expect(store.chatSecret('gemini')).toEqual({
      name: 'api',
      field: 'KEY',
      grantId: first?.id,
      value: 'lent',
    })
    expect(store.chatSecret('codex')).toBeNull()

    // Only the setting is damaged here, not the vault file. The grant must stop working and also
    // disappear from the list.
    settings.set('vault.chatGrants', 'no list')
    expect([store.chatSecret('gemini'), store.list().secrets[0]?.grants]).toEqual([null, []])
    // The new grant does not revive the old one: the first id stays unknown to `revokeGrant`.
    const second = store.addGrant('api', CHAT)
    expect(store.revokeGrant(id, String(first?.id))).toBe(false)
    expect(store.revokeGrant(id, String(second?.id))).toBe(true)
    expect(store.chatSecret('gemini')).toBeNull()
  })
})

describe('logins from the browser', () => {
  const typed = { origin: SITE, username: 'me', password: 'typed', name: 'shop-example' }

  test('a new sign-in is offered once, and a changed password replaces only the password', () => {
    const { store } = tempVault()
    expect(store.captureCheck(SITE, 'me', 'typed')).toEqual({ kind: 'new', name: 'shop-example' })
    const { id } = store.saveCaptured(typed)
    expect(store.captureCheck(SITE, 'me', 'typed')).toBeNull()

    store.put({ ...loginInput('mine', { totp: SEED }), id, note: '메모' })
    store.addGrant('mine', FILL)
    const before = store.list().secrets[0]
    // Differs from the stored `correct horse` only in case. The equal length matters below, where
    // the view, including the size, must match `before`.
    expect(store.captureCheck(SITE, 'me', 'correct HORSE')).toEqual({ kind: 'update', id, name: 'mine' })
    // An id alone is not enough: the username must also match the stored login.
    expect(() => store.saveCaptured({ ...typed, id, username: 'you' })).toThrow(COPY.missing)
    expect(store.saveCaptured({ ...typed, id, password: 'correct HORSE' })).toEqual(before)
    expect(store.value(id, 'password')?.value).toBe('correct HORSE')
  })

  test('a site on the never-save list is not watched until it is asked for again', () => {
    const { store } = tempVault()
    // Only the bare origin is accepted; a trailing slash or a path makes the call return false.
    expect([store.captureWanted(SITE), store.captureWanted(`${SITE}/`)]).toEqual([true, false])
    expect([store.neverSave(SITE), store.neverSave(`${SITE}/login`)]).toEqual([true, false])
    expect([store.captureWanted(SITE), store.captureCheck(SITE, 'me', 'typed')]).toEqual([false, null])
    expect(store.list().neverSave).toEqual([SITE])
    expect([store.askAgain(SITE), store.askAgain(SITE), store.captureWanted(SITE)]).toEqual([
      true,
      false,
      true,
    ])
  })

  test('a closed vault is tried again after 30 seconds', () => {
    const { reopen, clock } = tempVault()
    const sealer = { ...testSealer(), available: () => false }
    const store = reopen(sealer)
    expect(store.captureWanted(SITE)).toBe(false)
    // Changes the same object that the store was given, so the store can notice it without being
    // reopened.
    sealer.available = () => true
    // At exactly 30,000 ms the earlier failure still counts; one millisecond later the vault is
    // opened again.
    clock.advance(30_000)
    expect(store.captureWanted(SITE)).toBe(false)
    clock.advance(1)
    expect(store.captureWanted(SITE)).toBe(true)
  })

  test('a new password never replaces a stored one', () => {
    const { store, logged } = tempVault()
    store.saveNewLogin(typed, 'the-tool')
    expect(logged.at(-1)).toMatchObject(['secret.added', { tool: 'the-tool', origin: SITE }])
    // Site and username decide, not the name: `other` is free, yet the login is refused.
    expect(() => store.saveNewLogin({ ...typed, name: 'other' }, 'the-tool')).toThrow(
      COPY.loginKept('shop-example'),
    )
    // Without a name, a free one is made by adding `-2`. A requested name is never altered: it is
    // refused if taken or malformed.
    expect([undefined, 'shop-example', 'A'].map((name) => store.newLoginName(SITE, 'you', name))).toEqual([
      { name: 'shop-example-2' },
      { why: COPY.duplicate('shop-example') },
      { why: VAULT_COPY.name },
    ])
  })
})

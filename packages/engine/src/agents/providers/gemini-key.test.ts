/*
 * Runs the Gemini key functions against a vault held in memory. Each test builds its own vault,
 * acts through the functions and then inspects the `secrets` array, which the vault's methods
 * change in place. The later tests add a fake keychain and a switch for a key from the
 * environment, to show when the vault and the keychain are both used and when the vault is left
 * alone.
 */
import { expect, test } from 'vitest'
import {
  clearGeminiKey,
  forgetGeminiKey,
  type GeminiKeyDeps,
  geminiVaultKey,
  type KeyVault,
  pickerGeminiKey,
  saveGeminiKey,
  turnOffGeminiKey,
  turnOnGeminiKey,
} from './gemini-key'

const KEY = 'AIza-a-long-key'

type Items = ReturnType<KeyVault['list']>['secrets']

/** An open vault with these secrets. */
const openVault = (...secrets: Items) => {
  // Values are kept apart from the items under "id/field", so `list` shows field names and types
  // but no values.
  const values = new Map<string, string>()
  const vault: KeyVault = {
    // The clone keeps callers from changing the vault through a listed item; they have to use the
    // methods.
    list: () => ({ state: 'ok', secrets: structuredClone(secrets) }),
    put({ id = `item-${secrets.length}`, ...item }) {
      // A field passed without a value keeps the value stored before, so an item can be rewritten
      // without knowing its other secrets.
      for (const { name, value } of item.fields) if (value !== undefined) values.set(`${id}/${name}`, value)
      const at = secrets.findIndex((one) => one.id === id)
      const fields = item.fields.map(({ name, type }) => ({ name, type }))
      // An unknown id gives -1 and appends the item with no grants; a known id replaces the item
      // in place and keeps its grants.
      secrets.splice(at < 0 ? secrets.length : at, 1, {
        ...item,
        id,
        fields,
        grants: secrets[at]?.grants ?? [],
      })
    },
    remove(id) {
      const at = secrets.findIndex((one) => one.id === id)
      return secrets.splice(at, 1).length > 0
    },
    addGrant(name, use) {
      const grant = { id: 'new-grant', use }
      secrets.find((one) => one.name === name)?.grants.push(grant)
      return grant
    },
    revokeGrant(id, grantId) {
      const item = secrets.find((one) => one.id === id)
      // Assigning a new array leaves the `lent` constant, which several tests share, unchanged.
      if (item) item.grants = item.grants.filter((grant) => grant.id !== grantId)
      return item !== undefined
    },
    chatSecret() {
      const item = secrets.find(({ grants }) => grants.some(({ use }) => use.kind === 'chat'))
      const value = values.get(`${item?.id}/GEMINI_API_KEY`) ?? ''
      return item ? { name: item.name, grantId: item.grants[0]?.id ?? '', value } : null
    },
  }
  return { vault, secrets }
}

const token = (name: string, fields: string[], grants: Items[0]['grants'] = []): Items[0] => ({
  id: name,
  name,
  kind: 'token',
  note: `about ${name}`,
  fields: fields.map((field) => ({ name: field, type: 'text' })),
  grants,
})
const lent = [{ id: 'grant', use: { kind: 'chat', provider: 'gemini' } }]

test('a pasted key is stored and lent, without the blanks around it', () => {
  const { vault, secrets } = openVault()
  expect(geminiVaultKey(vault)).toEqual({ state: 'available' })
  expect(turnOnGeminiKey(vault)).toBe('need')
  expect(turnOnGeminiKey(vault, ` ${KEY}\n`)).toBeNull()
  expect(geminiVaultKey(vault)).toEqual({ state: 'on', key: KEY, name: 'gemini', grantId: 'new-grant' })
  expect(secrets).toHaveLength(1)
  expect(turnOffGeminiKey(vault)).toBe(true)
  expect(geminiVaultKey(vault)).toEqual({ state: 'available' })
  // Turning the key off only ends the loan. The value is still stored, so no new paste is needed,
  // unlike the first call, which returned 'need'.
  expect(turnOnGeminiKey(vault)).toBeNull()
})

// Seven characters are too few and 513 too many. An empty paste is also refused as malformed,
// whereas no paste at all asks for a key.
test.each(['with blank', 'short77', '', `${'x'.repeat(513)}`])('"%s" is no key', (pasted) => {
  const { vault, secrets } = openVault()
  expect(turnOnGeminiKey(vault, pasted)).toContain('키 모양이 아니에요')
  expect(secrets).toEqual([])
})

test('a new key takes over from another item, and what else the item holds stays', () => {
  const { vault, secrets } = openVault(token('mine', ['GEMINI_API_KEY'], lent), token('gemini', ['other']))
  expect(turnOnGeminiKey(vault)).toBeNull()
  expect(secrets[0]?.grants).toEqual(lent)

  // The key goes into the item named "gemini", and "mine" loses its grant, so only one item is
  // lent to conversations.
  expect(turnOnGeminiKey(vault, KEY)).toBeNull()
  expect(secrets[0]?.grants).toEqual([])
  expect(secrets[1]).toMatchObject({ id: 'gemini', note: 'about gemini', grants: [{ id: 'new-grant' }] })
  expect(secrets[1]?.fields.map(({ name }) => name)).toEqual(['other', 'GEMINI_API_KEY'])

  // The item still holds `other`, so only the key's field and the grant are removed.
  expect(forgetGeminiKey(vault)).toBe(true)
  expect(secrets[1]).toMatchObject({ fields: [{ name: 'other' }], grants: [] })
})

test('what stands in the way is told, and nothing fails', () => {
  const taken = openVault({ ...token('gemini', []), kind: 'login' })
  expect(turnOnGeminiKey(taken.vault, KEY)).toContain('이름이 gemini인 다른 종류의 항목')

  const { vault } = openVault()
  const full = () => {
    throw new Error('the disk is full')
  }
  // An error thrown by the vault comes back as the message to show.
  expect(turnOnGeminiKey({ ...vault, put: full }, KEY)).toBe('the disk is full')

  // A missing vault and one that cannot be read are treated alike.
  for (const closed of [undefined, { ...vault, list: () => ({ state: 'corrupt', secrets: [] }) }]) {
    expect(geminiVaultKey(closed)).toBeNull()
    expect(turnOnGeminiKey(closed, KEY)).toContain('비밀 보관함을 쓸 수 없어서')
    expect(turnOffGeminiKey(closed)).toBe(false)
  }
})

const keyDeps = (vault: KeyVault, fromEnvironment = false) => {
  const kept: string[] = []
  const done = { ok: true, message: 'done' }
  const deps: GeminiKeyDeps = {
    vault,
    keychain: {
      // `push` returns the new length, so only a save into the empty list succeeds; 'changed'
      // entries count too.
      save: async (key) => (kept.push(key) > 1 ? { ok: false, message: 'no room' } : done),
      clear: async () => done,
    },
    envKey: () => fromEnvironment,
    changed: async () => void kept.push('changed'),
  }
  return { deps, kept }
}

test('one key serves conversations and everything else', async () => {
  const { vault, secrets } = openVault()
  const { deps, kept } = keyDeps(vault)
  expect(await saveGeminiKey(deps, ` ${KEY} `)).toMatchObject({ ok: true })
  expect(kept).toEqual([KEY, 'changed'])
  expect(geminiVaultKey(vault)).toMatchObject({ key: KEY })

  // From the second call on, the keychain fails.
  expect(await saveGeminiKey(deps, KEY)).toEqual({ ok: false, message: 'no room' })
  // Here the keychain's failure is only a note, and `why` stays null.
  expect(await pickerGeminiKey(deps, KEY)).toEqual({ why: null, note: expect.stringContaining('no room') })

  expect(await clearGeminiKey(deps)).toMatchObject({ ok: true })
  // The item held nothing but the key, so it disappears entirely.
  expect(secrets).toEqual([])
})

test('a key of the environment leaves the vault alone', async () => {
  const { vault, secrets } = openVault(token('gemini', ['GEMINI_API_KEY'], lent))
  const { deps } = keyDeps(vault, true)
  expect(await saveGeminiKey(deps, KEY)).toEqual({ ok: true, message: 'done' })
  expect(await clearGeminiKey(deps)).toEqual({ ok: true, message: 'done' })
  // Neither saving nor clearing touched the existing grant.
  expect(secrets).toMatchObject([{ grants: lent }])
})

/*
 * Tests how the vault's files are written, read and protected, by damaging, swapping or removing
 * them on disk between calls to the store. `tempVault` gives a store in a temporary folder, and
 * `reopen` gives another store on the same files, with a different keychain if needed. Two helpers
 * do the rest: `independentCodec` reads and writes the body without the tested code, and
 * `fillDisk` makes writes fail. Many tests take the folder's `contents` before an operation and
 * compare them afterwards, to prove that a refused operation changed nothing.
 */
import { randomBytes, webcrypto } from 'node:crypto'
import fs, { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import path from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { loginInput, SITE, tempVault, tokenInput } from '../../testing/temp-vault'
import { testSealer } from '../../testing/test-sealer'
import { VAULT_STORE_COPY } from './texts'

const TOKEN = tokenInput('api', { KEY: 'a secret value' })
/**
 * Maps each file name to its bytes in hex, so one comparison finds added, removed, renamed and
 * changed files. The folder must not contain other folders, which cannot be read this way.
 */
const contents = (folder: string) =>
  Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(path.join(folder, name), 'hex')]))

/** Reads and writes the vault independently of the tested code, with another encryption library. */
const independentCodec = async (keyFile: string) => {
  // Two layers of base64: the key file holds the sealed bytes as base64, and the text inside the
  // seal is the raw key, again as base64.
  const raw = Buffer.from(testSealer().open(Buffer.from(readFileSync(keyFile, 'utf8'), 'base64')), 'base64')
  const key = await webcrypto.subtle.importKey('raw', raw, 'AES-GCM', false, ['encrypt', 'decrypt'])
  const magic = Buffer.from('PVLT1')
  // The magic bytes are authenticated as additional data, so a body with a changed header cannot
  // be decrypted, although the header itself is not encrypted.
  const gcm = (iv: Buffer) => ({ name: 'AES-GCM', iv, additionalData: magic })
  return {
    // The layout is 5 magic bytes, 12 bytes of IV from 5 to 16, then the encrypted text with its
    // 16-byte tag at the end, where Web Crypto expects it.
    read: async (file: Buffer) =>
      JSON.parse(
        Buffer.from(
          await webcrypto.subtle.decrypt(gcm(file.subarray(5, 17)), key, file.subarray(17)),
        ).toString(),
      ),
    write: async (body: unknown, iv = randomBytes(12)) =>
      Buffer.concat([
        magic,
        iv,
        Buffer.from(await webcrypto.subtle.encrypt(gcm(iv), key, Buffer.from(JSON.stringify(body)))),
      ]),
  }
}

/** Makes writes fail after the first `writes`. Returns a function that makes them work again. */
const fillDisk = (writes = 0) => {
  const spy = vi.spyOn(fs, 'fsyncSync').mockImplementation(() => {
    // Counts down with each sync: `fillDisk()` fails at the first one, while `fillDisk(1)` lets
    // one pass and fails at the second.
    if (writes-- <= 0) throw Object.assign(new Error('no space left'), { code: 'ENOSPC' })
  })
  const mend = () => {
    spy.mockRestore()
    syncBuiltinESMExports()
  }
  // Modules that import `fsyncSync` by name keep their own binding. This call passes the mock on
  // to them, and `mend` needs the same call to pass the original back.
  syncBuiltinESMExports()
  // Also restores the disk when an expectation fails before the test calls `mend`. A second call
  // does no harm.
  onTestFinished(mend)
  return mend
}

test('another program can read and write the file from its format', async () => {
  const { store, keyFile, bodyFile, settings } = tempVault()
  // A new vault continues from the number in the settings, so its first body gets 42 and not 1.
  settings.set('vault.gen', '41')
  store.put(TOKEN)
  const other = await independentCodec(keyFile)
  const body = await other.read(readFileSync(bodyFile))
  expect(body).toMatchObject({
    v: 1,
    gen: 42,
    items: [{ name: 'api', fields: [{ value: 'a secret value' }] }],
  })
  expect(settings.get('vault.gen')).toBe('42')

  body.items[0].fields[0].value = '다른 값'
  writeFileSync(bodyFile, await other.write(body))
  // The store notices that the file was changed from outside and reads it again. `gen` is still
  // 42, so this is not taken for an older copy.
  expect(store.fieldsFor(['api.KEY'])).toMatchObject([{ value: '다른 값' }])

  // These bodies are encrypted with the right key and pass the authentication, so the check of
  // their form has to reject them: an unknown version, a `gen` that is no integer, `items` that is
  // no array, and no object at all.
  for (const wrong of [{ ...body, v: 3 }, { ...body, gen: 42.5 }, { ...body, items: {} }, null]) {
    writeFileSync(bodyFile, await other.write(wrong))
    expect(store.list().state).toBe('corrupt')
  }
})

test.skipIf(process.platform === 'win32')('only the owner can read the folder and its files', () => {
  const { store, folder, keyFile, bodyFile } = tempVault()
  store.put(TOKEN)
  // The mask removes the bits for the file type and leaves the permissions.
  expect([folder, keyFile, bodyFile].map((file) => statSync(file).mode & 0o777)).toEqual([
    0o700, 0o600, 0o600,
  ])
})

test('a file with any byte changed, or cut short, is corrupt and is never overwritten', () => {
  const { store, folder, bodyFile, logged } = tempVault()
  const { id } = store.put(TOKEN)
  const good = readFileSync(bodyFile)
  // One copy of the file for each of its bytes, with the lowest bit of that byte flipped. Together
  // they cover the magic bytes, the IV, the encrypted text and the tag.
  const flipped = Array.from(good, (_, at) => good.map((byte, index) => (index === at ? byte ^ 1 : byte)))
  // 32 bytes is one less than the smallest possible file, since magic bytes, IV and tag take 5 +
  // 12 + 16 = 33. The empty file must be corrupt as well, not a new vault.
  for (const damaged of [...flipped, good.subarray(0, 32), Buffer.alloc(0)]) {
    writeFileSync(bodyFile, damaged)
    expect(store.list()).toEqual({ state: 'corrupt', secrets: [] })
  }
  const before = contents(folder)
  expect(() => store.put(TOKEN)).toThrow(VAULT_STORE_COPY.corrupt)
  expect(() => store.remove(id)).toThrow(VAULT_STORE_COPY.corrupt)
  // Noting a use does not throw for a damaged vault, unlike `put` and `remove`, but it must not
  // write either.
  store.markUsed(['api'], { sessionKey: 'zun', title: '', how: 'card' })
  expect(contents(folder)).toEqual(before)
  // The two reads report a closed vault differently: `secretValues` with null, `fieldsFor` with a
  // text.
  expect([store.secretValues(), store.fieldsFor(['api.KEY'])]).toEqual([null, VAULT_STORE_COPY.closed])
  // The file was found damaged many times, but the log has a single entry.
  expect(logged.filter(([kind]) => kind === 'vault.corrupt')).toHaveLength(1)
})

test("another PC's vault is moved aside, but only once there is something to store", () => {
  const { store, reopen, folder } = tempVault()
  // A store with another PC's keychain creates the files, so this PC's store finds a key that it
  // cannot open.
  reopen(testSealer('another-pc')).put(TOKEN)
  const before = contents(folder)
  expect(store.list().state).toBe('foreign')
  // Neither call has something to store: there is no such item, and the value is too big. Moving
  // the files before finding this out would put the other vault aside for nothing.
  expect(store.remove('nothing')).toBe(false)
  expect(() => store.put(tokenInput('big', { KEY: 'x'.repeat(65_537) }))).toThrow()
  expect(contents(folder)).toEqual(before)

  store.put(loginInput('shop'))
  expect(store.list().secrets.map(({ name }) => name)).toEqual(['shop'])
  // Cuts the date and the six random hex digits from the names of the moved files. What remains
  // must equal the old folder, so key and body were both kept, byte for byte.
  const orphans = Object.entries(contents(folder))
    .filter(([name]) => name.includes('orphan'))
    .map(([name, bytes]) => [name.replace(/\.orphan-2023-11-14-[0-9a-f]{6}$/, ''), bytes])
  expect(Object.fromEntries(orphans)).toEqual(before)
})

test('a body without its key is foreign; a key without a body is kept', () => {
  const { store, keyFile, bodyFile } = tempVault()
  store.put(TOKEN)
  const key = readFileSync(keyFile, 'utf8')
  // With the key still there, the next `put` must use it again and not create a new one.
  rmSync(bodyFile)
  store.put(TOKEN)
  expect(readFileSync(keyFile, 'utf8')).toBe(key)
  // Without its key the body cannot be decrypted, but it must not count as an empty vault, or the
  // next write would replace it.
  rmSync(keyFile)
  expect(store.list().state).toBe('foreign')
})

test.each(['keyFile', 'bodyFile'] as const)(
  'a %s that cannot be read is not taken for a missing one',
  (file) => {
    const vault = tempVault()
    vault.store.put(TOKEN)
    rmSync(vault[file])
    // A folder in place of the file makes reading fail with another error than "not found". If
    // that counted as missing, the store would start a new vault beside the file that remains.
    mkdirSync(vault[file])
    expect(vault.store.list().state).toBe('unavailable')
    expect(() => vault.store.put(TOKEN)).toThrow(VAULT_STORE_COPY.unavailable)
    expect(readdirSync(vault.folder)).toEqual(['vault.bin', 'vault.key'])
  },
)

test('a keychain that does not work leaves the vault as it is', () => {
  const { store, reopen, folder } = tempVault()
  const fail = () => {
    throw new Error('locked')
  }
  // Claims to be available and then fails at each use, so the store cannot rely on `available`
  // alone.
  const locked = reopen({ available: () => true, seal: fail, open: fail })
  // No key exists yet, so creating one fails here. After `store.put` below there is a key, and
  // opening it fails instead.
  expect(() => locked.put(TOKEN)).toThrow(VAULT_STORE_COPY.unavailable)
  store.put(TOKEN)
  const before = contents(folder)
  // The state must not be 'foreign', since the next `put` would then move the person's own vault
  // aside.
  expect(locked.list().state).toBe('unavailable')
  expect(() => locked.put(loginInput('shop'))).toThrow(VAULT_STORE_COPY.unavailable)
  expect(contents(folder)).toEqual(before)
})

test('a change that could not be written is not read either', () => {
  const { store } = tempVault()
  const { id } = store.put(TOKEN)
  const mend = fillDisk()
  // With the `id` this is a change of the existing item, so the name `api` does not count as a
  // duplicate.
  expect(() => store.put({ ...tokenInput('api', { KEY: 'another value' }), id })).toThrow('no space left')
  expect(() => store.remove(id)).toThrow('no space left')
  mend()
  // The failed change and the failed removal must not stay in memory, where they would be used
  // until the next start and then vanish.
  expect(store.fieldsFor(['api.KEY'])).toMatchObject([{ value: 'a secret value' }])
})

test('an older copy loses its grants, also while the disk is too full to repair it', () => {
  const { store, bodyFile, folder, logged } = tempVault()
  const login = store.put(loginInput('shop'))
  store.put(TOKEN)
  const grant = store.addGrant('shop', { kind: 'fill', origin: SITE, fields: ['password'] })
  store.addGrant('api', { kind: 'chat', provider: 'gemini', field: 'KEY' })
  // Taken while both grants exist. Putting it back after the revocation would revive the revoked
  // grant if the store did not recognize the lower `gen`.
  const older = readFileSync(bodyFile)
  store.revokeGrant(login.id, String(grant?.id))
  writeFileSync(bodyFile, older)

  const mend = fillDisk()
  // The repair cannot be written now, so the grants are still in the file. They must have no
  // effect all the same.
  expect([store.fillGrant('shop', SITE, 'password'), store.chatSecret('gemini')]).toEqual([null, null])
  expect(readFileSync(bodyFile)).toEqual(older)
  // The failed write must not leave a temporary file behind.
  expect(readdirSync(folder)).toEqual(['vault.bin', 'vault.key'])
  mend()

  // Both items lose their grants, although just the one of `shop` was revoked: an older copy does
  // not tell which of its grants still hold.
  expect(store.list().secrets).toMatchObject([{ grants: [] }, { grants: [] }])
  // Reading the flag also clears it, and a further `list` must not set it again, since the file
  // has been repaired.
  expect(store.takeRollback()).toBe(true)
  store.list()
  expect(store.takeRollback()).toBe(false)
  expect(logged.filter(([kind]) => kind === 'vault.rollback')).toEqual([['vault.rollback', { items: 2 }]])
})

test('once the file is written, a failing database does not undo the change', () => {
  const { store, settings } = tempVault()
  // Saving the number in the settings fails after the body is on disk. The change counts as made,
  // and the vault must still open although the settings lag behind the file.
  vi.spyOn(settings, 'set').mockImplementation(() => {
    throw new Error('the disk is full')
  })
  expect(store.put(TOKEN).name).toBe('api')
  expect(store.list().secrets).toHaveLength(1)
})

describe('a large file', () => {
  // As base64 this is 400,000 characters, so a body of less than 2000 bytes proves that the value
  // is stored apart.
  const BYTES = randomBytes(300_000)
  const VALUE = BYTES.toString('base64')
  const FILE = { name: 'KEYS', type: 'file' as const }

  const withLargeFile = () => {
    const vault = tempVault()
    const source = path.join(vault.dataDir, 'keys')
    // For a file field, the value passed to `put` is the path of the source. Each call overwrites
    // the same source, so the store must have taken its own copy.
    const put = (itemName: string, content: Buffer) => {
      writeFileSync(source, content)
      return vault.store.put({ name: itemName, kind: 'token', fields: [{ ...FILE, value: source }] })
    }
    const { id } = put('large', BYTES)
    const folder = path.join(vault.folder, 'files')
    return {
      ...vault,
      put,
      id,
      folder,
      files: () => readdirSync(folder).map((one) => path.join(folder, one)),
    }
  }

  test('is written once, read like any other value, and goes with its item', () => {
    const { store, reopen, id, files, bodyFile } = withLargeFile()
    const [file = ''] = files()
    const before = statSync(file)
    expect(statSync(bodyFile).size).toBeLessThan(2000)

    // Renames the item and its field without giving a value. `was` names the old field, from which
    // the value is taken over.
    store.put({ id, name: 'renamed', kind: 'token', fields: [{ ...FILE, name: 'OTHER', was: 'KEYS' }] })
    store.put(TOKEN)
    // Equal file details, including the times, show that neither the rename nor the unrelated item
    // rewrote the large file.
    expect(files().map((one) => statSync(one))).toEqual([before])
    // A fresh store has nothing in memory, so the values must come from the disk.
    const again = reopen()
    expect(again.list().secrets[0]?.fields).toEqual([{ ...FILE, name: 'OTHER', secret: true, size: 300_000 }])
    for (const values of [again.secretValues(), again.fieldsFor(['renamed.OTHER'])]) {
      expect(values?.[0]).toMatchObject({ name: 'renamed', field: 'OTHER', type: 'file', value: VALUE })
    }
    again.remove(id)
    expect(files()).toEqual([])
  })

  test('of an older vault moves out of the body with the next change', async () => {
    const { store, keyFile, bodyFile, files } = withLargeFile()
    const other = await independentCodec(keyFile)
    const body = await other.read(readFileSync(bodyFile))
    expect(body.v).toBe(2) // older versions refuse to open it
    // Rebuilds the older form: the value is inside the body, the version is 1, and the separate
    // file is deleted, so that the body has the sole copy.
    body.items[0].fields = [{ ...FILE, secret: true, value: VALUE }]
    writeFileSync(bodyFile, await other.write({ ...body, v: 1 }))
    for (const file of files()) rmSync(file)

    expect(store.secretValues()).toMatchObject([{ value: VALUE }])
    // Storing an unrelated item is enough to move the large value into its own file.
    store.put(TOKEN)
    expect([files().length, store.secretValues()?.[0]?.value === VALUE]).toEqual([1, true])
  })

  test('that was swapped, changed or lost is refused, and the rest of the vault stays open', async () => {
    const { store, put, files } = withLargeFile()
    put('second', randomBytes(300_000))
    const [first = '', second = ''] = files()
    const [one, two] = [first, second].map((file) => readFileSync(file))
    const values = () => store.secretValues()?.map(({ value }) => value)
    // The first file gets the intact content of the second, so it must be refused for being in the
    // wrong place. The second gets the first one's content with one bit flipped.
    writeFileSync(first, two ?? '')
    writeFileSync(second, one?.map((byte, at) => (at === 100_000 ? byte ^ 1 : byte)) ?? '')
    // A refused file gives an empty value, while the list itself is still returned. One bad file
    // must not close the vault.
    expect(values()).toEqual(['', ''])
    rmSync(first)
    expect(values()).toEqual(['', ''])
    expect(store.put(TOKEN).name).toBe('api')
    // The write neither creates the lost file again nor deletes the damaged one.
    expect(files()).toEqual([second])
  })

  test('stays when its removal cannot be saved, and leaves nothing when it cannot be saved itself', () => {
    const { store, id, files, put } = withLargeFile()
    const before = files()
    // One sync succeeds, so `put` fails after it has begun to write. What it wrote by then must be
    // removed again.
    const mend = fillDisk(1)
    expect(() => put('second', randomBytes(300_000))).toThrow('no space left')
    // The body on disk still refers to the large file, so deleting the file before the new body is
    // saved would lose the value.
    expect(() => store.remove(id)).toThrow('no space left')
    mend()
    expect(files()).toEqual(before)
    expect(store.secretValues()).toMatchObject([{ value: VALUE }])
  })
})

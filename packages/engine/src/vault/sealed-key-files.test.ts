import { existsSync, lstatSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { testSealer } from '../../testing/test-sealer'
import { safeStorageCardKeys, safeStorageGithubToken, safeStorageVault } from './sealed-key-files'
import { IMAGE_KEYS_COPY } from './texts'

const newFile = () => path.join(tempFolder(), 'keys.json')
const sealed = (text: string) => testSealer().seal(text).toString('base64')
const stored = (file: string) => JSON.parse(readFileSync(file, 'utf8'))
const NO_KEYCHAIN = { ...testSealer(), available: () => false }

test("one provider's key changes without touching the others", () => {
  const file = newFile()
  writeFileSync(file, JSON.stringify({ google: 'sealed elsewhere', fal: 7 }))
  const keys = safeStorageVault(file, testSealer())
  keys.set('openai', 'sk-1')
  expect(stored(file)).toEqual({ google: 'sealed elsewhere', openai: sealed('sk-1') })
  expect(['openai', 'google', 'fal'].map(keys.get)).toEqual(['sk-1', null, null])
  expect(['openai', 'google', 'fal'].map(keys.has)).toEqual([true, true, false])

  const closed = safeStorageVault(file, NO_KEYCHAIN)
  expect(closed.get('openai')).toBeNull()
  expect(() => closed.set('fal', 'x')).toThrow(IMAGE_KEYS_COPY.unavailable)
  closed.clear('openai')
  expect(stored(file)).toEqual({ google: 'sealed elsewhere' })
})

test.skipIf(process.platform === 'win32')('a file of keys that cannot be read is not replaced', () => {
  const file = newFile()
  symlinkSync(file, file)
  expect(() => safeStorageVault(file, testSealer()).set('openai', 'sk-1')).toThrow()
  expect(lstatSync(file).isSymbolicLink()).toBe(true)
})

test("GitHub's token and the card reader's key", () => {
  const [tokenFile, cardFile] = [newFile(), newFile()]
  const github = safeStorageGithubToken(tokenFile, testSealer())
  const cards = safeStorageCardKeys(cardFile, testSealer())
  const [token, reader] = [
    { token: 'gho_1', login: 'ann' },
    { invokeUrl: 'https://ocr.example', secret: 's' },
  ]
  github.set(token)
  cards.set(reader)
  expect([github.get(), cards.get()]).toEqual([token, reader])
  expect([stored(tokenFile), stored(cardFile)]).toEqual([
    { token: sealed('gho_1'), login: 'ann' },
    { sealed: sealed(JSON.stringify(reader)) },
  ])
  expect(safeStorageCardKeys(cardFile, testSealer('another-pc')).get()).toBeNull()
  expect(() => safeStorageGithubToken(tokenFile, NO_KEYCHAIN).set(token)).toThrow('keychain_unavailable')
  github.clear()
  expect([github.get(), existsSync(tokenFile)]).toEqual([null, false])
})

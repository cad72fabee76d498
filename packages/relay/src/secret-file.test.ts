import fs from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFile } from '../testing/temp-file'
import { readSecretFile, writeSecretFile } from './secret-file'

test('the file is for its owner alone, also after a crash left an open one behind', () => {
  const file = tempFile('new/secret.json')
  expect(readSecretFile(file)).toBeUndefined()
  writeSecretFile(file, '1')
  fs.writeFileSync(`${file}.tmp`, 'half', { mode: 0o644 })
  writeSecretFile(file, '2')
  expect(readSecretFile(file)).toBe(2)
  expect(fs.readdirSync(path.dirname(file))).toEqual(['secret.json'])
  if (process.platform !== 'win32') expect(fs.statSync(file).mode & 0o777).toBe(0o600)
})

test('a short lock is waited for, a lasting one fails and leaves the old text', () => {
  const file = tempFile('secret.json')
  const locked = () => {
    throw Object.assign(new Error('locked'), { code: 'EBUSY' })
  }
  const rename = vi.spyOn(fs, 'renameSync').mockImplementationOnce(locked)
  onTestFinished(() => rename.mockRestore())
  writeSecretFile(file, '1')
  rename.mockImplementation(locked)
  expect(() => writeSecretFile(file, '2')).toThrow('locked')
  expect(readSecretFile(file)).toBe(1)
})

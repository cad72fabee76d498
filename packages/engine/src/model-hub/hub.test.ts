import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { readListing } from './hub'
import { hasPinnedHash } from './pin'

test('a file verifies against its published SHA-256 and the id that git gives it, and against nothing else', async () => {
  const file = path.join(tempFolder(), 'abc')
  writeFileSync(file, 'abc')
  const sha256 = 'BA7816BF8F01CFEA414140DE5DAE2223B00361A396177A9CB410FF61F20015AD'
  const blob = execFileSync('git', ['hash-object', file], { encoding: 'utf8' }).trim()
  const pins = [`sha256:${sha256}`, `git:${blob}`, `sha256:${blob}`, `md5:${sha256}`, 'hf', 'sha256:']
  expect(await Promise.all(pins.map((pin) => hasPinnedHash(file, 3, pin)))).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
  ])
})

test('the listing pins a large file by its SHA-256, never by the id of its pointer', () => {
  const [oid, sha256] = ['a'.repeat(40), 'b'.repeat(64)]
  const listing = readListing([
    { path: 'small', size: 1, oid },
    { path: 'large', size: 2, oid, lfs: { oid: sha256 } },
    { path: 'hidden', size: 3, oid, lfs: { oid: '*'.repeat(64) } },
    { size: 4, oid },
    null,
  ])
  expect(Object.fromEntries(listing)).toEqual({
    small: { size: 1, pin: `git:${oid}` },
    large: { size: 2, pin: `sha256:${sha256}` },
  })
  expect(readListing({ error: 'no' }).size).toBe(0)
})

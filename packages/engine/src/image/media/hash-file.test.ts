/*
 * Checks when `hashFile` reuses a hash, with file times set by hand.
 */
import { createHash } from 'node:crypto'
import { utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { hashFile } from './hash-file'

test('a file is read again only after its size or time has changed', async () => {
  const file = path.join(tempFolder(), 'clip.mp4')
  const write = (text: string, seconds: number) => {
    writeFileSync(file, text)
    utimesSync(file, seconds, seconds)
    return createHash('sha256').update(text).digest('hex')
  }
  const first = write('one', 1000)
  expect(await hashFile(file)).toBe(first)
  // Same length and time as before, so the key matches and the old hash is returned despite the
  // new content.
  write('two', 1000)
  expect(await hashFile(file)).toBe(first)
  const later = write('two', 1001)
  expect(await hashFile(file)).toBe(later)
  // Now the time stays and only the size differs.
  const longer = write('three', 1001)
  expect(await hashFile(file)).toBe(longer)
})

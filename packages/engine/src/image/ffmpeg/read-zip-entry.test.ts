import { text } from 'node:stream/consumers'
import JSZip from 'jszip'
import { expect, test } from 'vitest'
import { readZipEntry } from './read-zip-entry'

const TEXT = 'ffmpeg '.repeat(100)

const zipOf = (compression: 'STORE' | 'DEFLATE', comment?: string) =>
  new JSZip()
    .file('notes.md', 'no')
    .file('bin/한글', TEXT)
    .generateAsync({ type: 'uint8array', compression, comment })

const isProgram = (name: string) => name.startsWith('bin/') && !name.endsWith('/')

test.each([
  ['STORE', ''],
  ['DEFLATE', 'x'.repeat(65_535)],
] as const)('finds an entry packed with %s', async (compression, comment) => {
  const entry = readZipEntry(await zipOf(compression, comment), isProgram)
  expect([entry?.name, entry && (await text(entry.data))]).toEqual(['bin/한글', TEXT])
  expect(readZipEntry(await zipOf(compression), () => false)).toBeNull()
})

test('a damaged archive gives no entry and is never read beyond its end', async () => {
  const whole = await zipOf('STORE')
  for (let cut = 0; cut < whole.length; cut++) {
    expect(readZipEntry(whole.subarray(0, cut), isProgram)).toBeNull()
    // Without the beginning of the archive, all offsets point too far.
    expect(readZipEntry(whole.subarray(cut + 1), isProgram)).toBeNull()
  }
  expect(readZipEntry(Buffer.concat([whole, Buffer.alloc(65_536)]), isProgram)).toBeNull()
})

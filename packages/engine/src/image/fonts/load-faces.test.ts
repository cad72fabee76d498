/*
 * Runs loadFaces on fonts that are intact, damaged, cut off or not fonts at all. The bytes go to a
 * temporary file first, because loadFaces takes a path and checks the file's kind and size before
 * parsing. Damage is written straight into the font's header and table records, so the offsets
 * used here must match those in leaveOutDamage.
 */
import { readFileSync, symlinkSync, truncateSync, utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test as plainTest } from 'vitest'
import {
  fontCollection,
  NANUM,
  NANUM_BOLD,
  NOTO,
  testWithFonts as test,
  VARIABLE,
} from '../../../testing/fonts'
import { tempFolder } from '../../../testing/temp-db'
import { loadFaces } from './load-faces'

const UNREADABLE = '글꼴 파일을 읽을 수 없어요'

const fontFile = (bytes: Uint8Array): string => {
  const file = path.join(tempFolder(), 'font.ttf')
  writeFileSync(file, bytes)
  return file
}

const subfamilies = async (bytes: Uint8Array) =>
  (await loadFaces(fontFile(bytes))).map(({ subfamily }) => subfamily)

test('a collection gives its faces, without those that are damaged', async () => {
  const collection = fontCollection(NANUM, NANUM_BOLD)
  expect(await subfamilies(collection)).toEqual(['Regular', 'Bold'])
  const first = collection.readUInt32BE(12)
  // The first table record starts 12 bytes into the face and holds its offset 8 bytes further on,
  // hence 20. Offset 7 lies inside the header, so repairFace gives up this face.
  collection.writeUInt32BE(7, first + 20) // a table that overlaps the face's own header
  expect(await subfamilies(collection)).toEqual(['Bold'])
  // Byte 16 holds the second face's position. Pointing it at the end of the file leaves no sound
  // face, and loading fails.
  collection.writeUInt32BE(collection.length, 16)
  await expect(subfamilies(collection)).rejects.toThrow(UNREADABLE)
})

test('a font with a damaged layout table is drawn without it', async () => {
  const font = readFileSync(NOTO)
  const face = font.readUInt32BE(12)
  const records = Array.from({ length: font.readUInt16BE(face + 4) }, (_, i) => face + 12 + 16 * i)
  for (const record of records) {
    const tag = font.toString('latin1', record, record + 4)
    // Moves the table but keeps its checksum and length, so isIntact fails and the table is
    // emptied instead of the face being dropped.
    if (tag === 'GPOS' || tag === 'GSUB') font.writeUInt32BE(font.length / 2, record + 8)
  }
  const [damaged] = await loadFaces(fontFile(font))
  const [intact] = await loadFaces(NOTO)
  expect(damaged.width('자막', 100)).toBe(intact.width('자막', 100))
  expect(damaged.outline('자막', 100, 0, 0)).toEqual(intact.outline('자막', 100, 0, 0))
})

test('a font that breaks off says so, at the latest when its letters are drawn', async () => {
  const font = readFileSync(NANUM)
  for (const share of [0.9, 0.5, 0.1, 0.0001]) {
    // Loads and draws in one step, since the parser reads tables on demand and may fail only at
    // the outline.
    const read = async () => {
      const [face] = await loadFaces(fontFile(font.subarray(0, font.length * share)))
      return face.outline('힣', 100, 0, 0)
    }
    await expect(read()).rejects.toThrow(UNREADABLE)
  }
})

plainTest('a variable font is drawn in its regular and bold weight, not in its thinnest', async () => {
  const faces = await loadFaces(fontFile(VARIABLE))
  const drawn = faces.map((face) => {
    // Path arguments alternate x and y, so the even ones give the glyph's right edge, which moves
    // outwards with the weight.
    const across = face.outline('A', 1000, 0, 0).flatMap(({ args }) => args.filter((_, i) => i % 2 === 0))
    return [face.subfamily, Math.max(...across)]
  })
  expect(drawn).toEqual([
    ['Regular', 350],
    ['Bold', 650],
  ])
})

plainTest('what is no font is refused', async () => {
  const folder = tempFolder()
  const file = fontFile(Buffer.from('L\x01\0\0 no font'))
  const link = path.join(folder, 'link.ttf')
  symlinkSync(file, link)
  const large = fontFile(Buffer.from('\0\x01\0\0'))
  // One byte over FONT_MAX_BYTES, so the size check refuses it despite its valid first bytes.
  truncateSync(large, 64 * 1024 * 1024 + 1)
  for (const refused of [file, link, large, folder]) {
    await expect(loadFaces(refused)).rejects.toThrow(UNREADABLE)
  }
})

test('a changed file is read again', async () => {
  const file = fontFile(readFileSync(NANUM))
  const before = await loadFaces(file)
  expect(await loadFaces(file)).toBe(before)
  writeFileSync(file, readFileSync(NANUM_BOLD))
  // Sets a distinct modification time, because the cache key changes only with path, size or time.
  utimesSync(file, 1000, 1000)
  expect((await loadFaces(file))[0].subfamily).toBe('Bold')
})

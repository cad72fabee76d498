/*
 * Checks how names of room files are made valid, when a message's file list is accepted, and how
 * sizes and expiry are worked out.
 */
import { expect, test } from 'vitest'
import { parseRoomFiles, roomFileName, roomFileSize, roomFilesExpired } from './room-file'

test.each([
  ['CON.txt', '_CON.txt'],
  ['com¹ .a.b', '_com¹ .a.b'],
  ['console.log', 'console.log'],
  ['.bashrc', '_bashrc'],
  ['..', '__'],
  ['report. ', 'report'],
  ['a\u3000.', 'a'],
  [' \t', 'file'],
  ['a/b\\c:d*e?f"g<h>i|j', 'a_b_c_d_e_f_g_h_i_j'],
  ['cod\u202egpj.exe', 'codgpj.exe'],
  ['half \ud83d.png', 'half .png'],
  ['한글', '한글'],
  [`name.${'x'.repeat(25)}`, `name.${'x'.repeat(25)}`],
])('the room file name of %j', (raw, name) => {
  expect(roomFileName(raw)).toBe(name)
})

test('a long name is cut between letters and keeps its extension', () => {
  // The limit is 200 bytes: 65 letters of 3 bytes and ".pdf" make 199, and one more letter would
  // make 202.
  expect(roomFileName(`${'가'.repeat(80)}.pdf`)).toBe(`${'가'.repeat(65)}.pdf`)
  // Each family emoji takes 18 bytes and is never split: ten and ".pdf" make 184, eleven would
  // make 202.
  expect(roomFileName(`${'👩‍👩‍👧'.repeat(20)}.pdf`)).toBe(`${'👩‍👩‍👧'.repeat(10)}.pdf`)
  expect(roomFileName(`CON.${'가'.repeat(80)}`)).toBe(`_CON.${'가'.repeat(65)}`)
})

const ROOM = '0a6ab0d1-4c3b-4f0e-9d54-1f2e3d4c5b6a'
const MESSAGE = '0198c0de-0000-7000-8000-000000000000'
/**
 * The key ends with the entry's position in the list, so entry(0) twice fails at the second place,
 * where a key ending in 1 is expected.
 */
const entry = (index: number) => ({
  name: '.env',
  size: 1,
  type: 'text/plain',
  key: `rooms/${ROOM}/${MESSAGE}/${index}`,
})

test('a list of room files counts only when all of it is right', () => {
  expect(parseRoomFiles([entry(0), entry(1)], ROOM, MESSAGE)).toMatchObject([{ name: '_env' }, { size: 1 }])
  const wrong: unknown[] = [
    [],
    null,
    Array.from({ length: 11 }, (_, index) => entry(index)),
    [entry(0), entry(0)],
    [{ ...entry(0), more: 1 }],
    [{ ...entry(0), name: 'a/b' }],
    [{ ...entry(0), name: '' }],
    [{ ...entry(0), size: 104_857_601 }],
    [{ ...entry(0), size: '1' }],
  ]
  for (const value of wrong) expect(parseRoomFiles(value, ROOM, MESSAGE)).toBeNull()
  expect(parseRoomFiles([entry(0)], ROOM.toUpperCase(), MESSAGE)).toBeNull()
})

test('sizes and ages', () => {
  // Units step by 1000, not 1024, so 104857600 bytes give 105 MB. 9.96 rounds to 10, and GB is the
  // last unit.
  const sizes = [0, 999, 1500, 12_345, 9_960_000, 104_857_600, 3e12].map(roomFileSize)
  expect(sizes).toEqual(['0 B', '999 B', '1.5 KB', '12 KB', '10 MB', '105 MB', '3000 GB'])
  const written = '2026-01-01T00:00:00Z'
  const thirtyDays = Date.parse('2026-01-31T00:00:00Z')
  expect(roomFilesExpired(written, thirtyDays - 1)).toBe(false)
  expect(roomFilesExpired(written, thirtyDays)).toBe(true)
  // An unreadable date parses to NaN, and comparing with NaN is false, so such files do not count
  // as expired.
  expect(roomFilesExpired('?', thirtyDays)).toBe(false)
})

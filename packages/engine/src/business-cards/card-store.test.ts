/*
 * Tests `CardStore` and its checks with a real database and real photo files in a temporary
 * folder. `openStore` builds a store with a fake clock and a spy for its change events. Later
 * tests make saves fail or kill the process midway, then compare rows, pending scans and photos
 * with the state before.
 */
import { spawnSync } from 'node:child_process'
import { readdirSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { PIXEL } from '../../testing/pixel'
import { tempFolder } from '../../testing/temp-db'
import { testProgram } from '../../testing/test-program'
import { openDb } from '../core'
import { checkCardImage, checkFields } from './card-checks'
import { CardStore } from './card-store'
import { CARDS_STORE_COPY as COPY } from './texts'

const JPEG = { mediaType: 'image/jpeg', data: '/9j/4AAQ' }
/**
 * Same type as PIXEL but other data, so a replaced photo keeps its file name and only its content
 * shows the change.
 */
const OTHER_PNG = { ...PIXEL, data: 'AAAA' }
const DAY = 24 * 60 * 60_000

const openStore = (folder = tempFolder()) => {
  const db = openDb(path.join(folder, 'engine.db'))
  onTestFinished(() => void db.close())
  // Starts at the real time because pruning compares this clock with the modification times of
  // real files.
  const clock = new FakeClock(Date.now())
  const emit = vi.fn()
  const store = new CardStore({ db, folder, clock, emit })
  const withPhoto = () => store.save({ scanId: store.addScan(PIXEL, 'clova'), fields: { name: '김' } })
  return {
    db,
    folder,
    clock,
    emit,
    store,
    withPhoto,
    files: (name: string) => readdirSync(path.join(folder, name)),
  }
}

// Each case pairs the fields with either a part of the saved card or the text of the error. The
// first name has 202 characters but passes, since trimming leaves 200.
test.for<[object, object | string]>([
  [{ name: ` ${'가'.repeat(200)}\n`, memo: '나'.repeat(2000) }, { name: '가'.repeat(200) }],
  [
    { tel: '1\t2\n3\x7f4', memo: 'a\r\nb', id: 'x' },
    { tel: '1 2 3 4', memo: 'a \nb', name: '' },
  ],
  [
    { mobile: '1', name: undefined },
    { reader: 'manual', hasImage: false },
  ],
  [{ name: '가'.repeat(201) }, COPY.badText],
  [{ name: '가', memo: '나'.repeat(2001) }, COPY.badText],
  [{ name: 7 }, COPY.badText],
  [{ name: '가', fax: null }, COPY.badText],
  [
    { name: ' ', department: 'a', position: 'a', fax: 'a', address: 'a', homepage: 'a', memo: 'a' },
    COPY.empty,
  ],
])('fields are cleaned or refused: %#', ([fields, outcome]) => {
  const save = () => openStore().store.save({ fields })
  if (typeof outcome === 'string') expect(save).toThrow(outcome)
  else expect(save()).toMatchObject(outcome)
})

test('what a reader found is cut, never through an emoji', () => {
  // The name has 201 UTF-16 units: 198 letters, a space and an emoji of two. A cut at 200 would
  // split the emoji, so it goes completely, and the space before it is trimmed.
  const found = checkFields({ name: `${'a'.repeat(198)} 😀`, tel: 7 }, undefined, true)
  expect(found).toMatchObject({ name: 'a'.repeat(198), tel: '' })
})

test('a photo is plain base64 of a known type and size', () => {
  const check = (change: object) => () => checkCardImage({ ...PIXEL, ...change })
  expect(check({ data: 'A'.repeat(3_500_000) })).not.toThrow()
  expect(check({ data: 'A'.repeat(3_500_001) })).toThrow(COPY.bigImage)
  // In order: empty, with a line break, with a data URL prefix, and with too much padding.
  for (const data of ['', 'AA\nAA', 'data:image/png;base64,AA', 'A==='])
    expect(check({ data })).toThrow(COPY.badImage)
  expect(check({ mediaType: 'image/bmp' })).toThrow(COPY.badImage)
})

test('the latest change is listed first, and an update keeps what it leaves out', () => {
  const { store, clock, emit } = openStore()
  // The three cards share one time, so the list falls back to the order of ids. Sorting the ids
  // gives the expected order.
  const ids = ['가', '나', '다'].map((name) => store.save({ fields: { name } }).id).sort()
  const listed = () => store.list().map(({ id }) => id)
  expect(listed()).toEqual(ids)

  // `id` is the last in the list, so its later move to the front is visible.
  const [first, second, id] = ids
  const before = store.list()[2]
  clock.sleep(5)
  // An update is checked after merging: clearing the name leaves this card without any content.
  expect(() => store.save({ id, fields: { name: '' } })).toThrow(COPY.empty)
  expect(store.save({ id, fields: { memo: '메모' } })).toEqual({
    ...before,
    memo: '메모',
    updatedAt: clock.now(),
  })
  expect(listed()).toEqual([id, first, second])
  // Three new cards and one update. The refused save emits nothing.
  expect(emit).toHaveBeenCalledTimes(4)
})

test('a scan becomes the photo once, is replaced by a later one, and goes with its card', () => {
  const { store, files, folder } = openStore()
  const scanId = store.addScan(PIXEL, 'claude')
  expect(files('pending')).toEqual([`${scanId}.claude.png`])
  expect(store.image({ scanId })).toEqual(PIXEL)
  const { id } = store.save({ scanId, fields: { name: '김' } })
  // Windows does not keep these permission bits.
  if (process.platform !== 'win32')
    expect(statSync(path.join(folder, 'images', `${id}.png`)).mode & 0o777).toBe(0o600)
  // The first save removed the pending file, so the scan id no longer leads to a photo.
  expect(() => store.save({ scanId, fields: { name: '김' } })).toThrow(COPY.noScan)

  // The PNG reuses the file name and replaces the photo by renaming. The JPEG gets a new name, so
  // the old PNG must be deleted separately.
  for (const image of [OTHER_PNG, JPEG]) {
    // A later photo does not change the reader, which stays the one that the card was created
    // with.
    expect(store.save({ id, scanId: store.addScan(image, 'clova') })).toMatchObject({ reader: 'claude' })
    expect(store.image({ id })).toEqual(image)
  }
  expect([files('pending'), files('images')]).toEqual([[], [`${id}.jpg`]])
  store.remove(id)
  expect(files('images')).toEqual([])
  expect(() => store.remove(id)).toThrow(COPY.noCard)
})

test('a photo that is gone, or that has a foreign name, is no photo', () => {
  const { store, withPhoto, folder, db, files } = openStore()
  const [gone, foreign] = [withPhoto(), withPhoto()]
  rmSync(path.join(folder, 'images', `${gone.id}.png`))
  // This name does not match the pattern for photos. The card therefore shows no photo, and
  // removing it must leave the database file in place.
  db.prepare('UPDATE card SET image = ? WHERE id = ?').run('../engine.db', foreign.id)
  for (const { id } of [gone, foreign]) {
    expect(store.image({ id })).toBeNull()
    store.remove(id)
  }
  expect(files('.')).toContain('engine.db')
  expect(() => store.image({ scanId: '../engine.db' })).toThrow(COPY.noScan)
})

test('a new scan clears away those older than a day', () => {
  const { store, files, folder, clock } = openStore()
  const [old, recent] = [store.addScan(PIXEL, 'manual'), store.addScan(PIXEL, 'manual')]
  // One second past the limit, as only scans older than a day are pruned.
  const then = new Date(clock.now() - DAY - 1000)
  utimesSync(path.join(folder, 'pending', `${old}.manual.png`), then, then)
  const added = store.addScan(PIXEL, 'manual')
  expect(
    files('pending')
      .map((name) => name.slice(0, 36))
      .sort(),
  ).toEqual([recent, added].sort())
})

// The first two cases link the photo under a new name before writing the row. The third writes the
// row first and then renames the scan over the old photo.
describe.for([
  ['a new card', false, JPEG],
  ['a card that gets a photo of another type', true, JPEG],
  ['a card that gets a photo of the same type', true, OTHER_PNG],
] as const)('nothing is lost of %s', ([, update, image]) => {
  const prepare = () => {
    const opened = openStore()
    const old = opened.withPhoto()
    const scanId = opened.store.addScan(image, 'claude')
    const save = { ...(update && { id: old.id }), scanId, fields: { name: '박' } }
    const expectUntouched = (store: CardStore) => {
      expect(store.list()).toEqual([old])
      expect([store.image({ id: old.id }), store.image({ scanId })]).toEqual([PIXEL, image])
    }
    return { ...opened, old, save, expectUntouched }
  }

  test('when the row cannot be written', () => {
    const { db, store, save, old, files, expectUntouched } = prepare()
    // SQLite now refuses writes but still reads, so the state after the failure can be checked.
    db.pragma('query_only = ON')
    expect(() => store.save(save)).toThrow('readonly')
    expectUntouched(store)
    // A photo that was already linked for the failed save must be gone again.
    expect(files('images')).toEqual([`${old.id}.png`])
  })

  test('when the engine is killed', async () => {
    const program = await testProgram('killed-card-save.ts')
    const { db, folder, save, expectUntouched } = prepare()
    db.close()
    const killed = (moment: string) => {
      const { stderr, status } = spawnSync(process.execPath, [program, folder, moment, JSON.stringify(save)])
      expect(String(stderr)).toBe('')
      expect(status).not.toBe(0)
      return openStore(folder)
    }
    // The first kill leaves the card and scan as they were, so the second run can repeat the same
    // save.
    const before = killed('before')
    expectUntouched(before.store)
    before.db.close()

    const { store } = killed('after')
    const { id } = store.list().find(({ name }) => name === '박') ?? {}
    // With the same type, the row is committed but the rename has not happened, so the old photo
    // still shows. The new one is not lost: its scan is still pending.
    expect(store.image({ id })).toEqual(image === JPEG ? JPEG : PIXEL)
    expect(store.image({ scanId: save.scanId })).toEqual(image)
  })
})

test('no card is made when its photo cannot be put in place', () => {
  const { store, folder } = openStore()
  const scanId = store.addScan(PIXEL, 'claude')
  // A file where the folder belongs makes creating the folder fail, before any row is written.
  writeFileSync(path.join(folder, 'images'), '')
  expect(() => store.save({ scanId, fields: { name: '김' } })).toThrow()
  expect([store.list(), store.image({ scanId })]).toEqual([[], PIXEL])
})

/*
 * Follows whole decks through creating, renaming, copying, removing and restoring, by calling the
 * engine's methods and then comparing the files on disk.
 */
import { readdirSync, statSync, symlinkSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openDeck, readFiles } from '../../testing/deck-fixture'
import { DECK_COPY } from './texts'

test('a deck is made once, and keeps its folder and size under a new title', async () => {
  const { call, files } = openDeck(null)
  // The first row has a bad name and a bad title, and the name is reported. None of the rows may
  // leave a folder, or the creation below would fail as taken.
  for (const [params, failure] of [
    [{ deck: 'Q3', title: 1 }, DECK_COPY.badName],
    [{ title: '가'.repeat(201), size: null }, DECK_COPY.badTitle],
    [{ size: null }, DECK_COPY.badSize],
    [{ size: [1920, 8001] }, DECK_COPY.badSize],
  ] as const) {
    await expect(call('slides.create', params)).rejects.toThrow(failure)
  }
  // A blank title falls back to the folder name.
  const { deck } = await call('slides.create', { title: '  ', size: [800, 600] })
  expect(deck).toMatchObject({ name: 'q3', title: 'q3', slides: 0, first: null, firstName: null })
  await expect(call('slides.create')).rejects.toThrow(DECK_COPY.taken)
  await call('slides.rename', { title: ' 보고 ' })
  expect(files()).toEqual({ 'deck.json': '{\n  "title": "보고",\n  "size": [\n    800,\n    600\n  ]\n}\n' })
})

test('a copy has a free name and the times of its slides, but neither the trash nor any link', async () => {
  const kept = { '01.html': '<p>A</p>', 'assets/a.png': 'a' }
  const { call, root, dir } = openDeck({ ...kept, '.trash/x.html': '' })
  symlinkSync(join(dir, '01.html'), join(dir, 'assets', 'link.png'))
  // Nine seconds after the epoch, which the copy must show as 9000 milliseconds.
  utimesSync(join(dir, '01.html'), 9, 9)
  expect((await call('slides.copy')).deck).toMatchObject({ name: 'q3-2', title: 'q3 사본', slides: 1 })
  expect(readFiles(join(root, 'q3-2'))).toEqual({ ...kept, 'deck.json': expect.any(String) })
  expect(statSync(join(root, 'q3-2', '01.html')).mtimeMs).toBe(9000)

  // 196 letters and two emoji of two UTF-16 units each fill 200 units, so the suffix for copies is
  // cut off completely.
  await call('slides.rename', { title: `${'가'.repeat(196)}😀😀` })
  expect((await call('slides.copy')).deck).toMatchObject({ name: 'q3-3', title: `${'가'.repeat(196)}😀😀` })
  expect(readdirSync(root).sort()).toEqual(['q3', 'q3-2', 'q3-3'])
})

test('a removed deck comes back, unless its name is taken', async () => {
  const { call, files } = openDeck({ '01.html': 'A' })
  const { trashed } = await call('slides.remove')
  expect((await call('slides.decks')).decks).toEqual([])
  await call('slides.create')
  expect(await call('slides.restoreDeck', { trashed })).toEqual({ deck: null, conflict: true })
  // Clears the name again; the conflict has left the first deck in the trash, so it can still be
  // restored.
  await call('slides.remove')
  expect(await call('slides.restoreDeck', { trashed })).toEqual({ deck: 'q3' })
  expect(files()).toEqual({ '01.html': 'A' })
  for (const gone of [trashed, '../q3', undefined]) {
    await expect(call('slides.restoreDeck', { trashed: gone })).rejects.toThrow(DECK_COPY.noTrash)
  }
})

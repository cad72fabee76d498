/*
 * Runs the slide actions on decks in real folders: add, duplicate, delete, restore, hide,
 * transition and reorder. The tests compare the replies with the files on disk, because a reply
 * must tell which slides got new names. Many of them check the `base` of a slide, the version that
 * the caller last saw: an action with an old one must change nothing. The rest cover undo across
 * renamed files, and failures that must leave the deck as it was.
 */
import { readFileSync, renameSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import type { SlideAction } from '@pelmoria/contract'
import { writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { expect, test } from 'vitest'
import { openDeck } from '../../testing/deck-fixture'
import { EDIT_COPY } from '../frames'
import { deckNames } from './slide-names'
import { CONFLICT } from './slide-order'
import { DECK_COPY, SLIDE_COPY } from './texts'

const ABC = { '01.html': '<p>A</p>', '02.html': '<p>B</p>', '03.html': '<p>C</p>' }
const COMMENT = '<!-- pmx-comment {"id":"abcdefgh","text":"더 크게","ts":1} -->'
/**
 * Each slide contains its own first name, so the files show where a slide went after a
 * renumbering.
 */
const deckOf = (count: number) => openDeck(Object.fromEntries(deckNames(count).map((name) => [name, name])))

test('a new slide is blank or made from a layout, and the deck is renumbered around it', async () => {
  const { act, files } = openDeck({
    'end.html': 'end',
    'intro.html': 'intro',
    'theme.css': '',
    'deck.json': '{"size":[800,600]}',
    'layouts/cover.html': `<head><link href="../theme.css"></head>${COMMENT}<h1>제목</h1>`,
  })
  // Without numbers the slides are in the order of their names, "end" before "intro". The new
  // slide takes place 2, so "end" becomes 01 and "intro" becomes 03.
  expect(await act({ kind: 'add', after: 'end.html' })).toEqual({
    name: '02.html',
    moved: [
      { from: 'end.html', to: '01.html' },
      { from: 'intro.html', to: '03.html' },
    ],
  })
  // Added after the last slide, so no other slide needs a new name.
  expect(await act({ kind: 'add', after: '03.html', layout: 'cover' })).toEqual({
    name: '04.html',
    moved: [],
  })
  const meta = '<meta name="pelmoria-frame" content="width=800,height=600">'
  // Both new slides get the size from `deck.json`. The slide from the layout also loses the
  // layout's comment, and its theme link drops the "../", since a slide is one folder higher than
  // a layout.
  expect(files()).toMatchObject({
    '01.html': 'end',
    '02.html': `<!doctype html>\n<html lang="ko">\n<head>\n<meta charset="utf-8">\n${meta}\n<link rel="stylesheet" href="theme.css">\n</head>\n<body>\n</body>\n</html>\n`,
    '03.html': 'intro',
    '04.html': `<head>\n${meta}<link href="theme.css"></head><h1>제목</h1>`,
  })
  // Layout names are compared with their case: "Cover" does not find `cover.html`.
  await expect(act({ kind: 'add', after: null, layout: 'Cover' })).rejects.toThrow(SLIDE_COPY.slideNoLayout)
})

test('the first slide is 01, the hundredth brings a third digit, and a deck is full at 200', async () => {
  const empty = openDeck({})
  // The slide to add after does not exist, so the caller's view is stale and nothing is added.
  expect(await empty.act({ kind: 'add', after: '01.html' })).toEqual(CONFLICT)
  expect((await empty.act({ kind: 'add', after: null })).name).toBe('01.html')

  const { act, files } = deckOf(99)
  // The 100th slide needs three digits, so every file is renamed: the copy of the first slide is
  // `002.html`, and the old `99.html` becomes `100.html`.
  expect((await act({ kind: 'duplicate', name: '01.html' })).name).toBe('002.html')
  expect(files()).toMatchObject({ '001.html': '01.html', '002.html': '01.html', '100.html': '99.html' })
  await expect(deckOf(201).act({ kind: 'add', after: null })).rejects.toThrow(DECK_COPY.full)
})

test('a duplicate keeps its meta and loses its comments', async () => {
  // The `hidden=1` must survive, so the copy of a hidden slide is hidden too.
  const head = '<meta name="pelmoria-frame" content="hidden=1">'
  const { act, files } = openDeck({ '01.html': `${head}${COMMENT}<p>A</p>` })
  await act({ kind: 'duplicate', name: '01.html' })
  expect(files()['02.html']).toBe(`${head}<p>A</p>`)
})

test('a stale view changes nothing', async () => {
  const { call, listed, files } = openDeck(ABC)
  const [a, b, c] = await listed()
  const old = { name: '02.html', base: 1 }
  // The lists lack a slide, have an old version, repeat a slide in place of another, or repeat one
  // in addition. The third has the right length, so comparing the counts alone would not find it.
  for (const slides of [
    [a, b],
    [a, old, c],
    [a, b, b],
    [a, b, c, c],
  ]) {
    for (const op of [
      { op: 'add', deck: 'q3', after: null, slides },
      { op: 'duplicate', name: '01.html', slides },
    ]) {
      expect(await call('slides.slide', { op })).toEqual(CONFLICT)
    }
    expect(await call('slides.reorder', { order: slides })).toEqual({ moved: [], conflict: true })
  }
  for (const op of [{ op: 'delete' }, { op: 'hide', hidden: true }]) {
    expect(await call('slides.slide', { op: { ...op, ...old } })).toEqual(CONFLICT)
  }
  // The order that already holds is no conflict. The next line shows that it leaves the files and
  // their versions alone.
  expect(await call('slides.reorder', { order: [a, b, c] })).toEqual({ moved: [] })
  expect([files(), await listed()]).toEqual([ABC, [a, b, c]])
})

test('after a reorder no old version fits another slide, though all had one time', async () => {
  const { call, listed, dir, files } = openDeck(ABC)
  // A whole second avoids rounding in the file times. It lies in the future, so the current time
  // would not give a newer version: the new ones must be counted up from the old times.
  const future = Math.floor(Date.now() / 1000) + 1000
  for (const name of Object.keys(ABC)) utimesSync(join(dir, name), future, future)
  const [a, b, c] = await listed()
  await call('slides.reorder', { order: [b, a, c] })
  // The two slides that moved get different new times, 1 and 2 ms later. The third keeps its place
  // and its time.
  expect((await listed()).map(({ base }) => base - future * 1000)).toEqual([1, 2, 0])
  // `a` still names `01.html`, which now holds B. With an unchanged time this edit would fit and
  // overwrite the wrong slide.
  expect((await call('slides.edit', { ...a, at: 0, edit: { text: 'A!' } })).conflict).toBe(true)
  expect(files()).toEqual({ ...ABC, '01.html': '<p>B</p>', '02.html': '<p>A</p>' })
})

test('slides of one time that the agent renames are told apart by their files', async () => {
  const { call, dir } = openDeck(ABC)
  // Only the first two slides share a time. The third can be told apart by its time, so the
  // outline gives it no `file`.
  for (const name of ['01.html', '02.html']) utimesSync(join(dir, name), 9, 9)
  const filesOf = async () => (await call('slides.outline')).slides.map(({ file }) => file)
  const [a, b, c] = await filesOf()
  for (const [from, to] of [
    ['01.html', 'x'],
    ['02.html', '01.html'],
    ['x', '02.html'],
  ] as const)
    renameSync(join(dir, from), join(dir, to))
  // After the swap of the two names the values have changed places as well, so they belong to the
  // file and not to its name.
  expect(await filesOf()).toEqual([b, a, undefined])
  expect([c, a === b]).toEqual([undefined, false])
})

test('undo follows a slide through a renumbering, the trash and back', async () => {
  const { call, act, listed, files } = openDeck(ABC)
  const [a, b] = await listed()
  await call('slides.edit', { ...a, at: 0, edit: { notes: '메모' } })
  await call('slides.batch', { ...b, edits: [{ at: 0, edit: { text: 'B!' } }] })
  await act({ kind: 'hide', name: '02.html', hidden: true })
  // The new first slide moves A to `02.html`, B to `03.html` and C to `04.html`.
  await act({ kind: 'add', after: null })
  const { trashed = '' } = await act({ kind: 'delete', name: '03.html' })
  expect(trashed).toMatch(/^[0-9a-f]{12}-03\.html$/)
  // A delete leaves a gap instead of renumbering, so the restored slide can return to `03.html`
  // without moving others.
  expect((await listed()).map(({ name }) => name)).toEqual(['01.html', '02.html', '04.html'])
  expect(await act({ kind: 'restore', trashed })).toEqual({ name: '03.html', moved: [] })

  // A has one change, its notes. B has two, so the first undo shows it again and the second brings
  // back its text. The redo then repeats only the text change.
  for (const name of ['02.html', '03.html', '03.html']) await call('slides.undo', { name })
  expect(files()).toMatchObject({ '02.html': '<p>A</p>', '03.html': '<p>B</p>' })
  expect((await call('slides.redo', { name: '03.html' })).frame?.html).toContain('B!')
  await expect(act({ kind: 'restore', trashed })).rejects.toThrow(SLIDE_COPY.slideNoTrash)
})

test('a slide whose name is taken stays in the trash', async () => {
  const { act, dir, files } = openDeck(ABC)
  const { trashed = '' } = await act({ kind: 'delete', name: '03.html' })
  writeFiles(dir, { '03.html': 'new' })
  // The reply names the trashed file again, and the file that took the name is not overwritten.
  expect(await act({ kind: 'restore', trashed })).toEqual({ ...CONFLICT, trashed })
  expect(files()).toMatchObject({ '03.html': 'new', [`.trash/${trashed}`]: '<p>C</p>' })
})

test('hiding and transitions are written into the meta tag, and only when they change it', async () => {
  const { act, slides } = openDeck(ABC)
  await act({ kind: 'transition', name: '01.html', transition: 'none' })
  await act({ kind: 'hide', name: '01.html', hidden: true })
  const hidden = await slides()
  expect(hidden[0]).toMatchObject({ hidden: true, transition: 'none' })
  // Hiding a hidden slide must leave the listed slides exactly as they were.
  await act({ kind: 'hide', name: '01.html', hidden: true })
  expect(await slides()).toEqual(hidden)
  await act({ kind: 'hide', name: '01.html', hidden: false })
  expect((await slides())[0]).toMatchObject({ hidden: false, transition: 'none' })
})

const HIDE: SlideAction = { kind: 'hide', name: '01.html', hidden: true }
const DUPLICATE: SlideAction = { kind: 'duplicate', name: '01.html' }
/**
 * As large as a slide may be: it can still be read, but the meta tag for hiding no longer fits.
 * With the four bytes added below it is too large to read.
 */
const FULL = Buffer.alloc(2 * 1024 * 1024, 'x')
const EUC_KR = Buffer.from([0xc7, 0xd1, 0xb1, 0xdb])

test.each<[string, Buffer, SlideAction, string]>([
  ['too large to read', Buffer.concat([FULL, EUC_KR]), { kind: 'add', after: null }, EDIT_COPY.editNoFile],
  ['too large to grow', FULL, HIDE, EDIT_COPY.editTooBig],
  ['in another encoding', EUC_KR, HIDE, EDIT_COPY.editNoFile],
  ['in another encoding', EUC_KR, DUPLICATE, EDIT_COPY.editNoFile],
])('a slide that is %s gives a clear failure, and stays as it is', async (_, bytes, action, failure) => {
  const { act, dir } = openDeck({ '01.html': bytes })
  await expect(act(action)).rejects.toThrow(failure)
  // Compares bytes, because decoding could hide a change in a file that is not UTF-8.
  expect(readFileSync(join(dir, '01.html')).equals(bytes)).toBe(true)
})

test('an add whose renumbering fails takes its new file away again', async () => {
  // `01.html` is a folder here, so `a.html` cannot get that name. The new slide's file must then
  // go, or the failed add would leave an extra slide.
  const before = { 'a.html': 'A', '01.html/in-the-way': '' }
  const { act, files } = openDeck(before)
  await expect(act({ kind: 'add', after: 'a.html' })).rejects.toThrow(EDIT_COPY.reorderTaken)
  expect(files()).toEqual(before)
})

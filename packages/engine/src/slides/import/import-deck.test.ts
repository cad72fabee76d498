/*
 * Converts canvas decks in real temporary folders and compares the complete file contents
 * afterwards, so a lost, extra or altered file fails a test. The first test goes through the
 * `slides.import` method and also checks the deck list and the logged event. The others call
 * `importDeck`, or `ImportedOriginals` alone, to reach the moments when the canvas changes between
 * reading, building and moving. After a refused import the canvas must be as the agent left it,
 * and the slides folder must be empty.
 */
import { readdirSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { expect, test } from 'vitest'
import { type Files, openDeck, readFiles } from '../../../testing/deck-fixture'
import { tempFolder } from '../../../testing/temp-db'
import { openDb } from '../../core'
import { designDir } from '../../design'
import { slidesDir } from '../deck-paths'
import { IMPORT_COPY } from '../texts'
import { readCanvasSource } from './canvas-source'
import { importDeck } from './import-deck'
import { ImportedOriginals } from './imported-originals'

/**
 * The `deck=` part of the meta tag is what puts a frame into a deck. `screen.html` below has no
 * such tag, so it is not imported.
 */
const page = (body = '', deck = '보고') =>
  `<meta name="pelmoria-frame" content="width=1280,height=720,deck=${deck}">${body}`
const THEME_LINK = '<link href="themes/보고.css">'

/**
 * The names cover the edge cases. As plain text "10-end" would sort before "2-plan", so the slides
 * need a numeric order. Three pictures are called "logo.png" when case is ignored, and `gone.png`
 * has no file.
 */
const CANVAS = {
  '1-cover.html': page(`${THEME_LINK}<img src="a/logo.png"><img src="b/logo.png">`),
  '2-plan.html': page('<img src="LOGO.png"><img src="a/logo.png"><img src="gone.png">'),
  '10-end.html': page('끝'),
  'screen.html': '<p>화면</p>',
  'themes/보고.css': 'body{background:url(../bg.png)}',
  'themes/보고/layouts/title.html': THEME_LINK,
  'a/logo.png': 'a',
  'b/logo.png': 'b',
  'LOGO.png': 'c',
  'bg.png': 'd',
}

const canvasOf = (files: Files) => {
  const cwd = tempFolder()
  writeFiles(designDir(cwd), files)
  return { cwd, canvas: designDir(cwd) }
}

test('a canvas deck becomes a deck folder with its own theme, layouts and pictures', async () => {
  const { call, cwd, root, data, sessionKey } = openDeck(null)
  writeFiles(designDir(cwd), CANVAS)
  writeFiles(root, { 'deck/notes.txt': '' })
  expect((await call('slides.decks')).canvas).toEqual([{ deck: '보고', slides: 3 }])

  // The slug of "보고" has no Latin letters or digits, so it falls back to "deck". The folder made
  // above already has that name, which leads to "deck-2".
  expect(await call('slides.import', { deck: '보고' })).toEqual({ deck: 'deck-2', slides: 3 })
  // Pictures with the same name, ignoring case, get a number: `LOGO.png` is the third and becomes
  // `LOGO-3.png`. `a/logo.png` is used on two pages but copied once, and the link to the missing
  // picture stays as it was.
  expect(readFiles(join(root, 'deck-2'))).toEqual({
    '01.html': page('<link href="theme.css"><img src="assets/logo.png"><img src="assets/logo-2.png">'),
    '02.html': page('<img src="assets/LOGO-3.png"><img src="assets/logo.png"><img src="gone.png">'),
    '03.html': page('끝'),
    'theme.css': 'body{background:url(assets/bg.png)}',
    'layouts/title.html': '<link href="../theme.css">',
    'assets/logo.png': 'a',
    'assets/logo-2.png': 'b',
    'assets/LOGO-3.png': 'c',
    'assets/bg.png': 'd',
    'deck.json': expect.any(String),
  })
  expect(await call('slides.decks')).toMatchObject({
    decks: [{ name: 'deck-2', title: '보고', width: 1280, height: 720 }, { name: 'deck' }],
    canvas: [],
  })

  const [aside = ''] = readdirSync(join(designDir(cwd), '.imported'))
  expect(aside).toMatch(/^[0-9a-f]{12}-보고$/)
  // Only the slides, the theme and its layouts move. Pictures and `screen.html` stay in place,
  // because other frames may use them.
  const placeOf = (name: string) => (/^\d|^themes/.test(name) ? `.imported/${aside}/${name}` : name)
  expect(readFiles(designDir(cwd))).toEqual(
    Object.fromEntries(Object.entries(CANVAS).map(([name, text]) => [placeOf(name), text])),
  )

  await expect(call('slides.import', { deck: '보고' })).rejects.toThrow(IMPORT_COPY.noDeck)
  const db = openDb(join(data, 'engine.db'))
  const rows = db.prepare("SELECT session_key, detail FROM events WHERE kind = 'slides.import'").raw().all()
  db.close()
  // There is one row although the import ran twice: the second call throws before it reaches the
  // log.
  expect(rows).toEqual([[sessionKey, '{"deck":"보고","to":"deck-2","slides":3,"conflict":false}']])
})

test.each([
  ['another frame links it', { 'screen.html': THEME_LINK }],
  ['it is too large to be read', { 'themes/보고.css': 'x'.repeat(300_000) }],
])('the theme stays on the canvas when %s', async (_, files) => {
  // A theme that another frame links must stay, or that frame would lose its styles. A theme that
  // could not be read cannot be compared after the move, so it stays too.
  const { cwd, canvas } = canvasOf({ ...CANVAS, ...files })
  expect(await importDeck(cwd, '보고')).toEqual({ deck: 'deck', slides: 3 })
  expect(readdirSync(join(canvas, 'themes')).sort()).toEqual(['보고', '보고.css'])
})

/**
 * The test of the last moment takes the first two entries with `slice(0, 2)`, so their order
 * matters.
 */
const CHANGES: [string, (canvas: string) => void][] = [
  ['edits a slide', (canvas) => writeFiles(canvas, { '2-plan.html': page('새 글') })],
  ['adds a slide', (canvas) => writeFiles(canvas, { '3-new.html': page() })],
  ['edits the theme', (canvas) => writeFiles(canvas, { 'themes/보고.css': '' })],
  ['edits a layout', (canvas) => writeFiles(canvas, { 'themes/보고/layouts/title.html': '' })],
]

test.each<(typeof CHANGES)[number]>([
  ...CHANGES,
  ['removes a slide', (canvas) => rmSync(join(canvas, '10-end.html'))],
])('an import leaves no trace when the agent %s meanwhile', async (_, change) => {
  const { cwd, canvas } = canvasOf(CANVAS)
  // `importDeck` reads the canvas before its first `await`, so the change on the next line always
  // comes after the reading.
  const importing = importDeck(cwd, '보고')
  change(canvas)
  const changed = readFiles(canvas)
  expect(await importing).toEqual({ deck: null, slides: 0, conflict: true })
  expect([readFiles(canvas), readdirSync(slidesDir(cwd))]).toEqual([changed, []])
})

test.each(CHANGES.slice(0, 2))('the originals go back when the agent %s at the last moment', (_, change) => {
  const { cwd, canvas } = canvasOf(CANVAS)
  // Calling the steps directly puts the change after the last check in `importDeck`. An edited
  // slide is found by comparing its text after the move, and an added one because the canvas still
  // has a slide of this deck.
  const source = readCanvasSource(cwd, '보고')
  change(canvas)
  const changed = readFiles(canvas)
  const originals = source && new ImportedOriginals(source, 'tag')
  expect(originals?.moveAside()).toBe(false)
  originals?.restore()
  expect([readFiles(canvas), readdirSync(join(canvas, '.imported'))]).toEqual([changed, []])
})

test('an import that cannot move the originals takes its deck away again', async () => {
  // A file in place of the folder makes `mkdirSync` fail, which gives the general message. The
  // symbolic link further down is found before anything is created, so `outside` stays empty.
  const { cwd, canvas } = canvasOf({ ...CANVAS, '.imported': 'a file' })
  await expect(importDeck(cwd, '보고')).rejects.toThrow(IMPORT_COPY.failed)
  rmSync(join(canvas, '.imported'))
  const outside = tempFolder()
  symlinkSync(outside, join(canvas, '.imported'))
  await expect(importDeck(cwd, '보고')).rejects.toThrow(IMPORT_COPY.noFolder)
  expect([readdirSync(slidesDir(cwd)), readdirSync(outside)]).toEqual([[], []])
  expect(readFiles(canvas)).toMatchObject(CANVAS)
})

test.each([
  [Object.fromEntries(Array.from({ length: 201 }, (_, n) => [`${n}.html`, page()])), IMPORT_COPY.tooMany],
  [{ '1.html': Buffer.concat([Buffer.from(page()), Buffer.from([0xc7, 0xd1])]) }, IMPORT_COPY.failed],
])('too many slides, or one that is not UTF-8, are refused (%#)', async (files, failure) => {
  await expect(importDeck(canvasOf(files).cwd, '보고')).rejects.toThrow(failure)
})

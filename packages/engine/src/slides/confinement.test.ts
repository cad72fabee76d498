/*
 * Checks that no slides method reads or changes anything outside its deck. Marked files are
 * planted in two outside places, then links or a climbing deck name lead to them, and every call
 * in a long list is tried. The replies must not contain the mark, and the planted files must be
 * the same afterwards. A last test does the same for a reorder plan left on disk.
 */
import { renameSync, symlinkSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { DESIGN_DIR, type SlidesMethods } from '@pelmoria/contract'
import { writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { expect, test } from 'vitest'
import { openDeck, readFiles } from '../../testing/deck-fixture'
import { PIXEL } from '../../testing/pixel'
import { tempFolder } from '../../testing/temp-db'

/**
 * Twelve hex digits, the form that the names of trashed decks must have, so that these names get
 * past the pattern check.
 */
const TAG = '0123456789ab'
const SECRET = '<meta name="pelmoria-frame" content="height=900,deck=q3,label=SECRET"><p>SECRET</p>'
const PICTURES = ['a.png', 'assets/a.png', '../../a.png', 'assets/../../../a.png']
const NAMES = ['a.html', '../../a.html', 'layouts/a.html', '..\\..\\a.html']

/**
 * Uses the very names that a deck uses. A path that leads outside therefore finds a real file, and
 * a missing file can't be what makes the test pass.
 */
const secrets = () => ({
  'deck.json': '{"title":"SECRET"}',
  [`${TAG}-q4/a.html`]: SECRET,
  [`${TAG}-a.html`]: SECRET,
  [`.b.html.${TAG}.reorder`]: SECRET,
  ...Object.fromEntries(['a.html', 'a.png', 'theme.css', 'q3/a.html'].map((name) => [name, SECRET])),
})

/**
 * Calls every method with every way to name something outside the deck. Returns all replies, errors included, as one
 * text.
 */
const tryEverything = async ({ call }: ReturnType<typeof openDeck>, deck: string, base: number) => {
  const op = (op: object) => ['slides.slide', { op }] as const
  // The order matters: `slides.remove` comes last, since it moves the deck away and the calls
  // before it need a deck to work on.
  const calls: (readonly [keyof SlidesMethods, object?])[] = [
    ['slides.decks'],
    ['slides.read'],
    ['slides.outline'],
    ['slides.layouts'],
    ['slides.assets'],
    ['slides.frames', { names: [...NAMES, 'own.html'] }],
    ['slides.addAsset', { name: '../../b.png', data: PIXEL.data }],
    ...PICTURES.map((src) => ['slides.asset', { src, offset: 0 }] as const),
    ...NAMES.flatMap((name) => [
      ['slides.edit', { name, base, at: 0, edit: { notes: 'x' } }] as const,
      ['slides.undo', { name }] as const,
      ['slides.reorder', { order: [{ name, base }] }] as const,
      op({ op: 'delete', name, base }),
      op({ op: 'hide', name, base, hidden: true }),
      op({ op: 'duplicate', name, slides: [{ name, base }] }),
      op({ op: 'restore', trashed: `${TAG}-${name}` }),
    ]),
    op({ op: 'add', deck, after: null, slides: [{ name: 'own.html', base }], layout: 'a' }),
    op({ op: 'delete', name: 'own.html', base }),
    ['slides.import'],
    ['slides.copy'],
    ['slides.read', { deck: 'q3-2' }],
    ['slides.rename', { title: 'x' }],
    ['slides.create', { deck: 'new' }],
    ['slides.restoreDeck', { trashed: `${TAG}-q4` }],
    ['slides.remove'],
  ]
  const answers: unknown[] = []
  // Runs one call at a time and turns a failure into text, so that the loop goes on and error
  // messages are searched as well. A `deck` in the params replaces the default one.
  for (const [method, params] of calls) answers.push(await call(method, { deck, ...params }).catch(String))
  return JSON.stringify(answers)
}

const INSIDE_LINKS = {
  files: ['a.html', 'a.png', 'theme.css', 'deck.json', `.b.html.${TAG}.reorder`],
  folders: ['assets', 'layouts', '.trash', '../.trash'],
}

// The second value is the deck name to call with; the third is the folder, if any, that is swapped
// for a link.
test.each([
  ['links inside the deck', 'q3', null],
  ['a linked deck', 'q3', '.pelmoria/slides/q3'],
  ['a linked slides folder', 'q3', '.pelmoria/slides'],
  ['a deck name that climbs', '..', null],
])('nothing outside the deck is read or changed through %s', async (_, name, linked) => {
  // Refers to every outside picture and to the linked style sheet, so that rendering this page
  // also tries to load them.
  const page = `<link href="theme.css">${PICTURES.map((src) => `<img src="${src}">`).join('')}`
  const deck = openDeck({ 'own.html': page })
  const { cwd, dir } = deck
  // Links point to `outside`, while `above` is where the deck name ".." and the climbing paths end
  // up.
  const [outside, above] = [tempFolder(), join(cwd, '.pelmoria')]
  const base = (await deck.listed())[0]?.base ?? 0
  for (const folder of [outside, above]) {
    writeFiles(folder, secrets())
    // With the right version, only the path can stop a write.
    for (const file of Object.keys(secrets())) utimesSync(join(folder, file), 0, (base + 0.5) / 1000)
  }
  for (const file of INSIDE_LINKS.files) symlinkSync(join(outside, file), join(dir, file))
  for (const folder of INSIDE_LINKS.folders) symlinkSync(outside, join(dir, folder))
  symlinkSync(outside, join(cwd, DESIGN_DIR))
  if (linked) {
    // Comes after the links inside the deck are made, since `dir` leads to the outside folder from
    // here on.
    renameSync(join(cwd, linked), join(cwd, 'aside'))
    symlinkSync(outside, join(cwd, linked))
  }

  const answers = await tryEverything(deck, name, base)
  expect(answers).not.toContain('SECRET')
  // A reply that carries file bytes as base64 would not show the plain word, so the encoded form
  // is searched for too.
  expect(answers).not.toContain(Buffer.from(SECRET).toString('base64'))
  expect(readFiles(outside)).toEqual(secrets())
  // Leaves out the slides and design folders, which belong to the project; the rest must be just
  // the planted files.
  const aboveDecks = Object.entries(readFiles(above)).filter(([file]) => !/^(slides|design)/.test(file))
  expect(Object.fromEntries(aboveDecks)).toEqual(secrets())
})

test('a plan that names a place outside the deck is not followed', async () => {
  const { slides, files } = openDeck({
    [`.${TAG}.reorder-plan`]: JSON.stringify({ 'c.html': '../../c.html' }),
    [`.c.html.${TAG}.reorder`]: 'C',
  })
  // Listing the slides finishes the interrupted reorder: the waiting file goes to its own name
  // "c.html" and not to the planned place, and the plan disappears.
  await slides()
  expect(files()).toEqual({ 'c.html': 'C' })
})

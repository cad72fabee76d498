/*
 * Runs the engine's deck calls against real folders that each test fills itself. The tests cover
 * how bad or oversized files are treated, the order of slides and decks, what happens when files
 * change during or between reads, and how replies and pictures are split to stay within size
 * limits.
 */
import { randomBytes } from 'node:crypto'
import { renameSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { DESIGN_SYSTEM_DIR, SLIDES_DIR } from '@pelmoria/contract'
import { writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { expect, test } from 'vitest'
import { openDeck } from '../../testing/deck-fixture'
import { DECK_COPY, REMOTE_COPY } from './texts'

const MIB = 1024 * 1024

// The rows show, in turn, a title that gets trimmed, a blank title with a width below 240, an
// overlong title with a fractional width, and JSON that breaks off. A rejected size falls back to
// the default width of 1920.
test.each([
  ['{"title":" 보고 ","size":[1280,720]}', '보고', 1280],
  ['{"title":"  ","size":[100,1080]}', 'q3', 1920],
  [`{"title":"${'가'.repeat(201)}","size":[1280.5,720]}`, 'q3', 1920],
  ['{"title":', 'q3', 1920],
])('deck.json is read field by field (%#)', async (json, title, width) => {
  expect(await openDeck({ 'deck.json': json }).call('slides.outline')).toMatchObject({ title, width })
})

test('a deck is its pages in natural order, at the size of the deck, with theme, tokens and pictures', async () => {
  // Several entries are there to be left out of the slides: `3.html` is one byte too large to be
  // read, `4.html` is a folder, and `.5.html` starts with a dot. `2.HTM` checks that the
  // extension's case doesn't matter.
  const { call, cwd } = openDeck({
    '1.html':
      '<meta name="pelmoria-frame" content="width=1280,hidden=1,transition=Slide,group=g"><link href="theme.css">' +
      '<link href="../../design-system/tokens.css"><img src="assets/a.png">',
    '10.html': '',
    '2.HTM': '<!-- pmx-comment {"id":"abcdefgh","text":"더 크게","ts":1} --><p>둘</p>',
    '01.html': '',
    '3.html': Buffer.alloc(2 * MIB + 1),
    '4.html/inside.html': '',
    '.5.html': '',
    'theme.css': 'p{}',
    'assets/a.png': 'abc',
    'layouts/b.html': '<meta name="pelmoria-frame" content="label=표지"><link href="../theme.css">',
    'layouts/not a name.html': '',
  })
  writeFiles(join(cwd, DESIGN_SYSTEM_DIR), { 'tokens.css': ':root{}' })
  const { frames, layouts, theme } = await call('slides.read')
  expect(frames.map(({ name }) => name)).toEqual(['01.html', '1.html', '2.HTM', '10.html'])
  // The page's own meta tag says width 1280 and group `g`, but the deck's values are spread last
  // in `frame` and win. Only `hidden` survives from the tag.
  expect(frames[1]).toMatchObject({ deck: 'q3', width: 1920, height: 1080, group: null, hidden: true })
  expect(frames[1]?.html).toMatch(/"deck">p\{\}<.*tokens>:root\{\}<.*src="data:image\/png;base64,YWJj"/)
  expect([theme, layouts]).toMatchObject(['p{}', [{ name: 'b', html: expect.stringContaining('p{}') }]])

  const outline = await call('slides.outline')
  expect(outline).toMatchObject({
    themeKey: expect.stringMatching(/^[\da-f]{16}$/),
    slides: [{ comments: 0 }, { hidden: true, transition: 'slide' }, { comments: 1 }, {}],
    layouts: [{ name: 'b', label: '표지' }],
  })
  // A new picture does not change the file of its slide. So this key changes, which makes the page load the slide
  // again.
  expect((await call('slides.outline')).themeKey).toBe(outline.themeKey)
  // The new content is one byte longer, so the recorded size differs even if both writes got the
  // same modification time.
  writeFiles(join(cwd, SLIDES_DIR, 'q3', 'assets'), { 'a.png': 'abcd' })
  expect((await call('slides.outline')).themeKey).not.toBe(outline.themeKey)
  // Five, although only four slides were read: this count comes from the file names, so it
  // includes the oversized `3.html`.
  expect((await call('slides.decks')).decks).toMatchObject([{ slides: 5, firstName: '01.html' }])
  await expect(call('slides.read', { deck: 'other' })).rejects.toThrow(DECK_COPY.noDeck)
  expect(await call('slides.layouts', { deck: 'other' })).toEqual({ layouts: [] })
})

test('an outline has every slide once, also when somebody renames slides while it is read', async () => {
  const { call, dir } = openDeck({ '01.html': 'A', '02.html': 'B', '03.html': 'C' })
  await call('slides.outline') // The first call also loads the code.
  const outline = call('slides.outline')
  // Gives the outline time to note the names and file states before the renames below. Otherwise
  // it would see only the final state and never have to start again.
  await nextTurn()
  renameSync(join(dir, '03.html'), join(dir, '09.html'))
  // `03.html` had to move away first, or this rename would overwrite it. The old name list would
  // now miss `09.html`, and the changed states cause another reading.
  renameSync(join(dir, '02.html'), join(dir, '03.html'))
  expect((await outline).slides.map(({ name }) => name)).toEqual(['01.html', '03.html', '09.html'])
})

test('decks are listed newest first, and the newest 24 previews have their pictures', async () => {
  const { call, root } = openDeck(null)
  expect(await call('slides.decks')).toEqual({
    dir: root,
    decks: [],
    canvas: [],
    remote: { edit: true, props: true },
  })
  // Slide `n` is dated `n` seconds after the epoch, so `d25` is the newest. The picture lies
  // beside the slide and not in the assets folder, so its current time doesn't affect the order.
  for (let n = 1; n <= 25; n++) {
    writeFiles(join(root, `d${n}`), { '01.html': '<img src="a.png">', 'a.png': 'abc' })
    utimesSync(join(root, `d${n}`, '01.html'), n, n)
  }
  writeFiles(root, { 'Upper/01.html': '', '.trash/01.html': '', file: '' })
  const { decks } = await call('slides.decks')
  expect(decks.map(({ name }) => name)).toEqual(Array.from({ length: 25 }, (_, n) => `d${25 - n}`))
  // Cuts out the 24th and 25th deck, `d2` and `d1`. The last one has a picture limit of 0 bytes,
  // so its `src` stays a plain path.
  expect(decks.slice(23).map(({ first }) => /src="(.{5})/.exec(first ?? '')?.[1])).toEqual(['data:', 'a.png'])
  const bare = await call('slides.decks', { previews: false })
  expect(bare.decks).toEqual(decks.map((deck) => ({ ...deck, first: null })))
})

test('slides travel within the size of a reply, with tokens in place of their pictures', async () => {
  const large = (src: string) => `<img src="${src}"><!--${'x'.repeat(1.5 * MIB)}-->`
  const { call } = openDeck({
    'a.html': `<img src="a.png"><img src="gone.png">${large('a.png')}`,
    'b.html': large('a.png'),
    'c.html': large('c.png'),
    'd.html': '',
    'a.png': 'abc',
    'c.png': 'c',
  })
  // `b.html` is asked for twice but sent once, because the names pass through a set. `gone.html`
  // can't be read and appears neither in `frames` nor in `rest`.
  const names = ['b.html', 'gone.html', 'b.html', 'a.html', 'c.html', 'd.html']
  const { frames, pictures, rest } = await call('slides.frames', { names })
  // `d.html` is tiny and would fit, but once `c.html` is put off, all later slides follow it into
  // `rest`, which keeps their order.
  expect([frames.map(({ name }) => name), rest]).toEqual([
    ['b.html', 'a.html'],
    ['c.html', 'd.html'],
  ])
  // `c.png` already got a token when `c.html` was tried, but a picture is reported only with a
  // slide that is sent.
  expect(pictures).toMatchObject([
    { token: expect.stringMatching(/^pmxpic-0-[0-9a-f]{24}$/), src: 'a.png', bytes: 3 },
  ])
  const token = pictures[0]?.token
  expect(frames[1]?.html.match(/(?<=src=")[^"]+/g)).toEqual([token, 'gone.png', token])
  // Each call draws a new random tag, so tokens can't be matched across replies.
  expect((await call('slides.frames', { names: ['b.html'] })).pictures[0]?.token).not.toBe(token)
  for (const bad of [[], Array(9).fill('d.html'), [1], 'd.html']) {
    await expect(call('slides.frames', { names: bad })).rejects.toThrow(REMOTE_COPY.badNames)
  }
})

test('a slide that alone is too large for a reply is still sent, and layouts lose their previews', async () => {
  // A control character takes six bytes in JSON.
  const page = `<!--${'\x01'.repeat(MIB)}-->`
  const { call } = openDeck({ 'a.html': page, 'b.html': '', 'layouts/a.html': page })
  const { frames, rest } = await call('slides.frames', { names: ['a.html', 'b.html'] })
  // `a.html` uses up more than the whole room but is accepted because the reply is still empty.
  // The room is then negative, so even the empty `b.html` has to wait.
  expect([frames.length, rest]).toEqual([1, ['b.html']])
  expect((await call('slides.layouts')).layouts).toMatchObject([{ name: 'a', html: '' }])
})

test('a picture travels in chunks', async () => {
  const picture = randomBytes(4 * MIB + 10)
  const { call } = openDeck({ 'a.JPG': picture, 'huge.png': Buffer.alloc(8 * MIB + 1), 'deck.json': '{}' })
  const chunks = []
  // The second chunk holds the 10 bytes beyond 4 MiB. The third offset lies past the end, which
  // gives empty data with the full size and no error.
  for (const offset of [0, 4 * MIB, 9 * MIB])
    chunks.push(await call('slides.asset', { src: 'a.JPG', offset }))
  expect(Buffer.concat(chunks.map(({ data }) => Buffer.from(data, 'base64'))).equals(picture)).toBe(true)
  expect(chunks[2]).toEqual({ data: '', size: picture.length, mediaType: 'image/jpeg' })
  for (const bad of [
    { offset: -1 },
    { offset: 1.5 },
    { src: 'huge.png' },
    { src: 'deck.json' },
    { src: 1 },
  ]) {
    await expect(call('slides.asset', { src: 'a.JPG', offset: 0, ...bad })).rejects.toThrow(
      REMOTE_COPY.noPicture,
    )
  }
})

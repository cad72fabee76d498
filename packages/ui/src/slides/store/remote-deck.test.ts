/*
 * Tests the deck store and the frame and picture readers against a simulated PC. Each test changes
 * the `pc` object, lets fake time pass, and then checks what was asked for and which pages the
 * store shows. Time moves only through `pass` and `settled`, so a test can also stop while an
 * answer is still on its way.
 */
import { type DeckPicture, type DesignFrame, type EngineClient, readPicture } from '@pelmoria/contract'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readAllFrames, readFrames } from './read-frames'
import { NO_DECK, RETRY_MS, RemoteDeck } from './remote-deck'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const nameOf = (n: number) => `${String(n).padStart(2, '0')}.html`
/**
 * Both ends are included: `range(1, 3)` gives 01.html, 02.html and 03.html.
 */
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => nameOf(from + i))

/** A PC whose answers take 10 ms. */
const pcWith = (count: number) => {
  // Mutable on purpose: tests change these fields between calls to play a renamed slide, a new
  // theme or a lost connection.
  const pc = {
    slides: new Map<string, { html: string; updatedAt: number; file?: number }>(
      range(1, count).map((name) => [name, { html: `page ${name}`, updatedAt: 1 }]),
    ),
    themeKey: 'a',
    unreadable: [] as string[],
    perReply: 8,
    failure: undefined as string | undefined,
    pictures: [] as DeckPicture[],
    file: 'picture' as string | undefined,
    asked: [] as string[][],
    chunks: 0,
  }
  // The outline leaves out `html` and passes on the other facts, so a page's content can come only
  // from `slides.frames`.
  const answers: Record<string, (params: { names: string[]; offset: number }) => unknown> = {
    'slides.outline': () => ({
      title: '덱',
      width: 1920,
      height: 1080,
      themeKey: pc.themeKey,
      layouts: [],
      slides: [...pc.slides].map(([name, { html, ...facts }]) => ({ name, hidden: false, ...facts })),
    }),
    'slides.frames': ({ names }) => {
      // Recorded before the answer's delay, so a test can see calls that are still waiting.
      pc.asked.push(names)
      // An unreadable slide appears in neither `frames` nor `rest`. That is how the reader can
      // tell it from one that did not fit.
      const readable = names.filter((name) => !pc.unreadable.includes(name))
      return {
        frames: readable
          .slice(0, pc.perReply)
          .map((name) => ({ name, comments: [], ...pc.slides.get(name) })),
        pictures: pc.pictures,
        rest: readable.slice(pc.perReply),
      }
    },
    'slides.asset': ({ offset }) => {
      // Counts failed requests too, since it comes before the throw.
      pc.chunks++
      if (pc.file === undefined) throw new Error('no picture')
      // Seven bytes per reply, so the default file "picture" fits into exactly one.
      const data = btoa(pc.file.slice(offset, offset + 7))
      return { data, size: pc.file.length, mediaType: 'image/png' }
    },
  }
  const call = async (method: string, params: never) => {
    if (pc.failure) throw new Error(pc.failure)
    // The answer is fixed before the wait, so it shows the PC as it was when asked, even if a test
    // changes it meanwhile.
    const answer = answers[method]?.(params)
    await new Promise((resolve) => setTimeout(resolve, 10))
    return answer
  }
  return { pc, client: { call } as unknown as EngineClient }
}

const pass = (ms = 200) => vi.advanceTimersByTimeAsync(ms)
/**
 * Awaiting the work alone would hang, because the fake clock moves only when told to. 200 ms leave
 * room for twenty answers in a row.
 */
const settled = async <Result>(work: Promise<Result>) => (await Promise.all([work, pass()]))[0]

/**
 * Only the outline is loaded at first, as nothing is held yet. `pages` gives an empty string for a
 * slide without a page.
 */
const opened = async (count: number) => {
  const { pc, client } = pcWith(count)
  const store = new RemoteDeck(client, 'k', 'deck')
  await settled(store.loadOutline())
  return { pc, store, pages: () => store.frames().map((frame) => frame.html) }
}

// The names are held one by one, yet the first call has eight, so requests must wait until the
// holds of the same moment are in. After 5 ms neither answer is back, which shows that two calls
// run at once.
test('held slides are read eight to a call, two calls at a time, and no others', async () => {
  const { pc, store } = await opened(30)
  for (const name of range(1, 20)) store.hold([name])
  await pass(5)
  expect(pc.asked).toEqual([range(1, 8), range(9, 16)])
  await pass()
  expect(pc.asked.slice(2)).toEqual([range(17, 20)])
  expect(range(1, 30).filter(store.loaded)).toEqual(range(1, 20))
})

// Held pages may exceed the limit, so all 30 stay. After the release and one more page, 31 - 24 =
// 7 have to go, and these are the first seven.
test('held pages stay; released ones give way down to 24', async () => {
  const { store } = await opened(31)
  const release = store.hold(range(1, 30))
  await pass()
  expect(range(1, 31).filter(store.loaded)).toHaveLength(30)
  release()
  store.hold([nameOf(31)])
  await pass()
  expect(range(1, 31).filter(store.loaded)).toEqual(range(8, 31))
})

// The first reply brings 01, names 02 in `rest` and does not mention 03. So 02 follows directly,
// while 03 waits for `RETRY_MS`.
test('a slide that did not fit is asked for at once, an unreadable one after a wait', async () => {
  const { pc, store } = await opened(3)
  Object.assign(pc, { perReply: 1, unreadable: ['03.html'] })
  store.hold(range(1, 3))
  await pass()
  expect(pc.asked).toEqual([range(1, 3), ['02.html']])
  await pass(RETRY_MS)
  expect(pc.asked.slice(2)).toEqual([['03.html']])
})

test('two slides that swap their names swap their pages, though a rename keeps the times', async () => {
  const { pc, store, pages } = await opened(2)
  pc.slides.set('02.html', { html: 'later', updatedAt: 9 })
  store.hold(range(1, 2))
  await pass()
  expect(pages()).toEqual(['page 01.html', 'later']) // The page was newer than the outline, which was read again.

  // "first" differs from the earlier "page 01.html", so merely moving the old page to the other
  // name would not pass.
  pc.slides.set('01.html', { html: 'later', updatedAt: 9 }).set('02.html', { html: 'first', updatedAt: 1 })
  await settled(store.loadOutline())
  expect(pages()).toEqual(['later', 'first'])
})

test('two slides of one time that swap their names swap their pages', async () => {
  const { pc, store, pages } = await opened(2)
  // Both times are 2, so in the outline only `file` tells the two slides apart.
  const [a, b] = ['a', 'b'].map((html, file) => ({ html, file, updatedAt: 2 }))
  const name = async (...slides: (typeof a)[]) => {
    for (const [index, slide] of slides.entries()) if (slide) pc.slides.set(nameOf(index + 1), slide)
    await settled(store.loadOutline())
  }
  await name(a, b)
  store.hold(range(1, 2))
  await pass()
  await name(b, a)
  expect(pages()).toEqual(['b', 'a'])
})

test('a new theme makes every page stale, and only the held ones are read again', async () => {
  const { pc, store, pages } = await opened(2)
  store.hold(['01.html'])
  const release = store.hold(['02.html'])
  await pass()
  release()
  pc.themeKey = 'b'
  await settled(store.loadOutline())
  // The released page is stale and not read again, so it shows as empty rather than in the old
  // theme.
  expect(pages()).toEqual(['page 01.html', ''])
  expect(pc.asked.at(-1)).toEqual(['01.html'])
})

test("a write's answer shows at once, and neither an older answer nor a slower read replaces it", async () => {
  const { store, pages } = await opened(2)
  const [, second] = store.frames()
  const written = (html: string, updatedAt: number) =>
    ({ name: '01.html', html, updatedAt, comments: [] }) as unknown as DesignFrame
  store.hold(['01.html'])
  // Stops halfway through the 10 ms read, whose answer still carries time 1. Both that answer and
  // the write of time 2 must lose to the write of time 3.
  await pass(5)
  store.put(written('third', 3))
  store.put(written('second', 2))
  await pass()
  expect(pages()[0]).toBe('third')
  // Compares identity: the untouched slide keeps the same frame object through updates of the
  // other.
  expect(store.frames()[1]).toBe(second)
})

test('a lost line keeps what is shown and is tried again; a removed deck is gone', async () => {
  const { pc, store, pages } = await opened(1)
  store.hold(['01.html'])
  await pass()
  pc.failure = 'no line'
  await settled(store.loadOutline())
  expect([store.error, pages()]).toEqual(['retry', ['page 01.html']])
  pc.failure = undefined
  // The test does not call `loadOutline` here, so the recovery comes from the store's own timer.
  await pass(RETRY_MS)
  expect(store.error).toBeUndefined()
  pc.failure = NO_DECK
  await settled(store.loadOutline())
  // No timer is left, so a removed deck is not asked for again.
  expect([store.error, vi.getTimerCount()]).toEqual(['gone', 0])
})

test('a picture is read once for all its slides, again for another deck, and again after a failure', async () => {
  const { pc, client } = pcWith(2)
  const file = pc.file
  pc.pictures = [{ token: 'page', src: 'assets/a.png', bytes: 7, updatedAt: 1 }]
  const read = async (deck: string) =>
    (await settled(readFrames(client, 'k', deck, range(1, 2)))).frames.map((frame) => frame.html)

  // The failed read leaves the token "page" in the text and must not be remembered, or the next
  // read could not fill it in.
  pc.file = undefined
  expect(await read('a')).toEqual(['page 01.html', 'page 02.html'])
  pc.file = file
  const url = `data:image/png;base64,${btoa('picture')}`
  expect(await read('a')).toEqual([`${url} 01.html`, `${url} 02.html`])
  await read('a')
  // One failed and one successful request. Both slides share the latter, and the third read is
  // served from the cache.
  expect(pc.chunks).toBe(2)
  await read('b')
  expect(pc.chunks).toBe(3)
})

// Covers an empty file, exactly one chunk, one byte more, and three chunks of 7, 7 and 6 bytes.
// The base64 of seven bytes ends in padding, so simply joining the replies would not give the
// expected text.
test.each([0, 7, 8, 20])('a picture of %i bytes comes whole', async (size) => {
  const { pc, client } = pcWith(0)
  pc.file = String.fromCharCode(...Array.from({ length: size }, (_, index) => 255 - index))
  expect(await settled(readPicture(client, 'k', 'deck', 'a.png'))).toBe(
    `data:image/png;base64,${btoa(pc.file)}`,
  )
})

test('all slides come in order, however few fit into a reply', async () => {
  const { pc, client } = pcWith(12)
  // Each reply holds at most five, and the names left over go back to the front of the queue,
  // which keeps the order.
  pc.perReply = 5
  const frames = await settled(readAllFrames(client, 'k', 'deck', range(1, 12)))
  expect(frames.map((frame) => frame.name)).toEqual(range(1, 12))
})

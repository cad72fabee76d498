/*
 * Runs `readDeckPages` against in-memory clients and checks batching, picture reuse, the size
 * limit, failures, cancelling and a deck that changes midway. Most tests share the client from
 * `openPc`, whose mocks also count the calls; the last one builds its own, because its deck has to
 * change between replies.
 */
import { expect, test, vi } from 'vitest'
import type { DeckFrames } from '../deck'
import type { DeckReader } from '../deck-pictures'
import { type DeckPagesOptions, ExportCancelled, readDeckPages } from './read-deck-pages'

const MIB = 1024 * 1024
const NAMES = Array.from({ length: 20 }, (_, index) => String(index + 1))

/** A PC that sends at most `perReply` slides at a time. All have the same picture. */
const openPc = ({ perReply = 8, bytes = 3 } = {}) => {
  // The token of "unused" is in no slide, so its picture must never be requested.
  const frames = vi.fn(({ names }: { names: string[] }) => ({
    frames: names
      .slice(0, perReply)
      .map((name) => ({ name, html: `${name} @a@`, height: 1080, hidden: name === '2' })),
    pictures: ['a', 'unused'].map((name) => ({
      token: `@${name}@`,
      src: `assets/${name}.png`,
      bytes,
      updatedAt: 1,
    })),
    rest: names.slice(perReply),
  })) as ReturnType<typeof vi.fn<(params: { names: string[] }) => DeckFrames>>
  // Four base64 characters without padding are 3 bytes, equal to `size`, so `readPicture` stops
  // after one chunk.
  const asset = vi.fn(async () => ({ data: 'YWJj', size: 3, mediaType: 'image/png' }))
  // The frames above have no `updatedAt` and this outline is empty, so both sides of the version
  // check are undefined and nothing is read again. Giving the frames an `updatedAt` would start a
  // reread with an empty order.
  const outline = vi.fn(() => ({ slides: [] as { name: string; updatedAt: number }[] }))
  const call = async (method: string, params: never) =>
    method === 'slides.frames' ? frames(params) : method === 'slides.outline' ? outline() : asset()
  const read = (options?: Partial<DeckPagesOptions>) =>
    readDeckPages({ client: { call } as DeckReader, sessionKey: 's', deck: 'q3', names: NAMES, ...options })
  return { frames, asset, read }
}

test('slides come eight at a time, and a picture once', async () => {
  const { asset, read } = openPc()
  const progress: number[] = []
  const slides = await read({ onProgress: (done) => progress.push(done) })
  // Hidden slide 2 counts as progress, although the result leaves it out.
  expect(progress).toEqual([0, 8, 16, 20])
  expect(slides.map(({ html }) => html)).toEqual(
    NAMES.filter((name) => name !== '2').map((name) => `${name} data:image/png;base64,YWJj`),
  )
  expect(asset).toHaveBeenCalledOnce()
})

test('what a full reply left is asked for first, and a cached picture is not read', async () => {
  const { frames, asset, read } = openPc({ perReply: 5 })
  const [first] = await read({ cached: () => '$&' })
  // The first call asks for 1 to 8 and gets 1 to 5. The names 6 to 8 return to the front of the
  // queue, so the second call asks for 6 to 13.
  expect(frames.mock.calls[1]?.[0].names).toEqual(NAMES.slice(5, 13))
  // As a plain replacement string, "$&" would insert the token again.
  expect(first?.html).toBe('1 $&')
  expect(asset).not.toHaveBeenCalled()
})

test('a deck that is too big fails before its pictures are read, each use counted', async () => {
  const { asset, read } = openPc({ bytes: 15 * MIB })
  // In base64, 15 MiB become 20 MiB. The first eight slides, the hidden one included, need 160 MiB
  // and a few bytes more, which is reported as 161.
  await expect(read({ maxBytes: 128 * MIB })).rejects.toThrow(
    '그림까지 128MB까지 되는데 이 덱은 161MB가 넘어요',
  )
  expect(asset).not.toHaveBeenCalled()
})

test('nothing is exported without its pictures or slides, or after a cancel', async () => {
  // A reply with no slides but names in `rest` must fail, or the same names would be requested
  // forever.
  await expect(openPc({ perReply: 0 }).read()).rejects.toThrow('PC가 슬라이드를 보내지 않았어요')
  const { asset, read } = openPc()
  await expect(read({ names: ['2'] })).rejects.toThrow('내보낼 슬라이드가 없어요')
  asset.mockRejectedValueOnce(new Error('gone'))
  await expect(read()).rejects.toThrow('그림을 받지 못해 내보내지 못했어요 · assets/a.png')
  const signal = { aborted: false }
  // The read fails after the cancel, and the cancel must win over the missing-picture error.
  asset.mockImplementationOnce(async () => {
    signal.aborted = true
    throw new Error('gone')
  })
  await expect(read({ signal })).rejects.toThrow(ExportCancelled)
})

test('a deck that is renumbered while it is read comes whole, in its new order', async () => {
  let order = [...'abcdefghij']
  let updatedAt = 1
  const call = async (method: string, { names }: { names: string[] }) => {
    const slides = order.map((html, index) => ({ name: String(index + 1), html, updatedAt, height: 1080 }))
    if (method === 'slides.outline') return { slides }
    // `slides` was built before this line, so the first reply still has the old order: 1 to 8 are
    // "a" to "h". The second gives "h" and "i" for 9 and 10, so "h" is there twice and "j" is
    // missing until the outline shows that 1 to 8 are outdated and they are read again.
    if (updatedAt === 1) [order, updatedAt] = [[...'jabcdefghi'], 2]
    return { frames: slides.filter(({ name }) => names.includes(name)), pictures: [], rest: [] }
  }
  const client = { call } as unknown as DeckReader
  const slides = await readDeckPages({ client, sessionKey: 's', deck: 'q3', names: NAMES.slice(0, 10) })
  expect(slides.map(({ html }) => html).join('')).toBe('jabcdefghi')
})

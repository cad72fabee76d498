import { type EngineClient, PC_ONLY_ERROR, type Timeline, type TimelineSources } from '@pelmoria/contract'
import { expect, onTestFinished, test } from 'vitest'
import { MediaStore } from './media-store'
import { PeaksStore } from './peaks-store'

const film = (...media: string[]): Timeline => ({
  version: 1,
  fps: 30,
  width: 1920,
  height: 1080,
  media: {},
  tracks: [
    {
      id: 'V1',
      kind: 'video',
      clips: media.map((name, at) => ({ id: `c${at}`, media: name, at, in: 0, out: 1 })),
    },
  ],
})
const video = (file: string) => ({ kind: 'video', seconds: 5, audio: true, file }) as const
const SOURCES: TimelineSources = {
  a: video('a.mp4'),
  gone: { kind: null, seconds: null },
  made: video('.pelmoria/image/results/b.mp4'),
}

/** Files that the engine gives in pieces of two letters. `sizeAt` lets a file grow while it is read. */
const openStores = (sizeAt: (read: number) => number = () => 4) => {
  const calls: string[] = []
  const state = { oldPc: false }
  const call = async (method: string, { media, offset = 0 }: { media: string; offset?: number }) => {
    calls.push(`${method.split('.')[1]} ${media} ${offset}`)
    if (state.oldPc) throw new Error(PC_ONLY_ERROR)
    if (method === 'timeline.peaks') return { peaks: btoa('\u0001\u00ff'), perSecond: 2 }
    return { data: btoa('abcdefgh'.slice(offset, offset + 2)), size: sizeAt(calls.length), mediaType: '' }
  }
  const place = {
    client: { call } as unknown as EngineClient,
    sessionKey: 's',
    name: 'film.json',
    load: async (file: string) => `old:${file}`,
  }
  const stores = { media: new MediaStore(place), peaks: new PeaksStore(place) }
  onTestFinished(stores.media.open())
  onTestFinished(stores.peaks.open())
  return { ...stores, calls, state }
}

test('a medium is read once, however many clips show it, and only near the play head', async () => {
  const { media, calls } = openStores()
  const timeline = film('a', 'a', 'gone', 'unknown')
  media.loadNear(timeline, SOURCES, 12)
  expect(calls).toEqual([])
  media.loadNear(timeline, SOURCES, 0)
  media.loadNear(timeline, SOURCES, 0.1)
  await expect.poll(() => media.state.items.get('a')?.url).toBeDefined()
  expect(calls).toEqual(['readChunk a 0', 'readChunk a 2'])
  expect(await (await fetch(String(media.state.items.get('a')?.url))).text()).toBe('abcd')
  expect(media.state.items.get('gone')).toEqual({ kind: null })
})

test('a file that changes while it is read is read again, once', async () => {
  const once = openStores((read) => (read === 1 ? 3 : 4))
  once.media.loadNear(film('a'), SOURCES, 0)
  await expect.poll(() => once.media.state.items.get('a')?.url).toBeDefined()
  expect(once.calls).toHaveLength(4)
  const always = openStores((read) => 4 + read)
  always.media.loadNear(film('a'), SOURCES, 0)
  await expect.poll(() => always.media.state.items.get('a')).toEqual({ kind: 'video' })
  expect(always.calls).toHaveLength(4)
})

test('an older PC gives only generated files, and no waveforms', async () => {
  const { media, peaks, calls, state } = openStores()
  state.oldPc = true
  media.loadNear(film('made', 'a'), SOURCES, 0)
  await expect.poll(() => media.state.items.size).toBe(2)
  expect(media.state.items.get('made')?.url).toBe('old:results/b.mp4')
  expect(media.state.items.get('a')).toEqual({ kind: 'video' })
  peaks.loadBetween(film('a'), SOURCES, 0, 1)
  await expect.poll(() => calls.at(-1)).toBe('peaks a 0')
  await Promise.resolve()
  peaks.loadBetween(film('made'), SOURCES, 0, 1)
  expect(calls.at(-1)).toBe('peaks a 0')
})

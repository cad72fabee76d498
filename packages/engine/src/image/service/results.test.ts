/*
 * Covers what happens to a result after its run: it is listed, read whole or in pieces, put into a
 * Markdown document, or embedded in a room's note. The tests work on real files in a temporary
 * folder. `put` writes below its image folder and hands back the relative name, which is what the
 * functions under test take. Noise pictures provoke the size limits, because encoding cannot
 * shrink them much.
 */
import { randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { FlowRun } from '@pelmoria/contract'
import { beforeEach, describe, expect, test } from 'vitest'
import { PIXEL } from '../../../testing/pixel'
import { tempFolder } from '../../../testing/temp-db'
import { decode } from '../media/decode'
import { encodePng } from '../media/png'
import { directPixels } from '../pixels/direct-pixels'
import type { Raster } from '../pixels/raster'
import { readResult, readResultChunk } from './read-results'
import { imagesToDoc } from './result-documents'
import { listResults } from './results'
import { roomNote } from './room-note'
import { RESULT_COPY } from './texts'

const PNG = Buffer.from(PIXEL.data, 'base64')
/**
 * Holds a signature without picture data. That is enough for the note test, since `roomNote`
 * refuses WebP by its first bytes, before decoding.
 */
const WEBP = Buffer.from('RIFF\0\0\0\0WEBP')
const MP4 = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
const pixels = directPixels()
/** Random pixels, which no codec can compress. */
const noise = (width: number, height: number): Raster => ({
  ...{ width, height },
  data: randomBytes(width * height * 4),
})
/** Fully transparent pixels that keep their colours, as a removed background does. */
const transparent = (raster: Raster): Raster => ({
  ...raster,
  data: raster.data.map((value, i) => (i % 4 === 3 ? 0 : value)),
})

let cwd: string
// `put` and the tests read `cwd` when they are called, so replacing it here keeps one test's files
// out of the next.
beforeEach(() => {
  cwd = tempFolder()
})

/** Puts a file into the image folder. */
const put = (file: string, data: Uint8Array | string): string => {
  const place = path.join(cwd, '.pelmoria', 'image', file)
  mkdirSync(path.dirname(place), { recursive: true })
  writeFileSync(place, data)
  return file
}

test('results are listed once, in the order of the runs, while their files exist', () => {
  // `a.png` appears twice here and the run is passed twice below, yet one entry may come out. The
  // file in `outputs/` exists but is left out for its folder, and `gone.png` is never written.
  const files = ['results/a.png', 'outputs/g/a.png', 'results/gone.png', 'results/b.mp4', 'results/a.png']
  for (const file of files.filter((one) => !one.includes('gone'))) put(file, PNG)
  put('results/a.thumb.jpg', 'small')
  // The cast is enough because `listResults` reads only these fields. With `endedAt` null, `at`
  // falls back to `startedAt`, hence the 1 below.
  const run = {
    id: 'r',
    graph: 'g',
    startedAt: 1,
    endedAt: null,
    nodes: { n: { files } },
  } as unknown as FlowRun
  const listed = listResults(cwd, [run, run], false)
  expect(listed).toEqual([
    { file: 'results/a.png', graph: 'g', nodeId: 'n', runId: 'r', preview: 'c21hbGw=', at: 1 },
    expect.objectContaining({ file: 'results/b.mp4', preview: null }),
  ])
  // The thumbnail still exists, so null here comes from the flag alone.
  expect(listResults(cwd, [run], true)[0]?.preview).toBeNull()
})

describe('reading', () => {
  test('gives a picture as it is, and a large one smaller', async () => {
    expect(await readResult(cwd, put('results/a.png', PNG), pixels)).toEqual({
      mediaType: 'image/png',
      data: PIXEL.data,
    })
    // 2400 × 1000 pixels keep three random colour bytes each, about 7.2 million bytes, so the PNG
    // stays above 6 MiB even though its alpha channel compresses well.
    const large = encodePng(transparent(noise(2400, 1000)))
    expect(large.length).toBeGreaterThan(6 * 1024 * 1024)
    const read = await readResult(cwd, put('outputs/my graph/큰 그림.png', large), pixels)
    const smaller = decode({ mediaType: read.mediaType, data: Buffer.from(read.data, 'base64') })
    // The longer side goes from 2400 to 2000, and 1000 × 2000 / 2400 = 833.3 becomes 833.
    expect([read.mediaType, smaller.width, smaller.height]).toEqual(['image/jpeg', 2000, 833])
    // JPEG has no transparency. The pixels must turn white, or the noise hidden under the zero
    // alpha would show.
    expect(smaller.data.every((value) => value === 255)).toBe(true)
  })

  test('reaches the picture of an input node, and nothing else of the folder', async () => {
    writeFileSync(path.join(cwd, 'photo.png'), PNG)
    // Paths of input nodes count from the conversation's folder: `in` stays inside it, while `out`
    // climbs above it.
    const nodes = [
      { id: 'in', kind: 'input', params: { path: 'photo.png' } },
      { id: 'out', kind: 'input', params: { path: '../photo.png' } },
    ]
    put('g.json', JSON.stringify({ nodes }))
    expect(await readResult(cwd, 'input/g/in', pixels)).toMatchObject({ data: PIXEL.data })
    put('results/a.mp4', MP4)
    // A path that leads outside, an unknown node, the graph's own file, a clip and a missing file
    // all give the same message.
    for (const file of ['input/g/out', 'input/g/none', 'g.json', 'results/a.mp4', 'results/none.png']) {
      await expect(readResult(cwd, file, pixels)).rejects.toThrow(RESULT_COPY.noFile)
    }
  })

  test('gives any media in pieces', async () => {
    const clip = Buffer.concat([MP4, Buffer.alloc(5 * 1024 * 1024, 7)])
    const file = put('results/a.mp4', clip)
    const pieces: string[] = []
    // The loop ends at the empty piece that comes once the offset equals the size. The offset
    // advances by decoded bytes, since the base64 text is a third longer.
    for (let offset = 0; ; ) {
      const { data, size, mediaType } = await readResultChunk(cwd, file, offset)
      expect([size, mediaType]).toEqual([clip.length, 'video/mp4'])
      if (data === '') break
      pieces.push(data)
      offset += Buffer.from(data, 'base64').length
    }
    expect(Buffer.concat(pieces.map((piece) => Buffer.from(piece, 'base64'))).equals(clip)).toBe(true)
    for (const offset of [-1, 1.5, 'x']) {
      await expect(readResultChunk(cwd, file, offset)).rejects.toThrow(RESULT_COPY.noFile)
    }
  })
})

describe('a document', () => {
  // Months count from zero, so this is 5 January, 09:07 local time, as the heading below shows it.
  const now = new Date(2026, 0, 5, 9, 7).getTime()

  test('gets the pictures under a heading that its title cannot break', () => {
    const files = [put('outputs/my graph/봄 [1].png', PNG), put('results/a.png', PNG)]
    // Runs never put brackets into a name.
    expect(() => imagesToDoc(cwd, files, { now })).toThrow(RESULT_COPY.noFile)
    files[0] = put('outputs/my graph/봄 1.png', PNG)
    // The line break would end the heading and start another one. The break, both number signs and
    // the space after them turn into the four spaces expected below.
    const title = '# 봄\n## 광고'
    // Passing the files twice must still add each picture once.
    expect(imagesToDoc(cwd, [...files, ...files], { doc: '시안', title, now })).toBe('시안.md')
    expect(readFileSync(path.join(cwd, '.pelmoria/docs/시안.md'), 'utf8')).toBe(
      '\n## 봄    광고 · 2026-01-05 09:07\n\n' +
        '![봄 1.png](../image/outputs/my%20graph/%EB%B4%84%201.png)\n\n![a.png](../image/results/a.png)\n',
    )
  })

  test.each<[string[], string | undefined, string]>([
    [[], undefined, RESULT_COPY.noFiles],
    [Array.from({ length: 21 }, (_, i) => `results/${i}.png`), undefined, RESULT_COPY.tooMany(20)],
    [['results/gone.png'], undefined, RESULT_COPY.noFile],
    [['results/gone.png'], '../x', RESULT_COPY.badDoc],
  ])('%#: says what is wrong', (files, doc, why) => {
    // The last row has a missing file as well as a bad document name and expects the complaint
    // about the name, so the name is checked first.
    expect(() => imagesToDoc(cwd, files, { doc, now })).toThrow(why)
  })
})

describe('a room’s note', () => {
  // The underscore in the title would end the italics of the closing line early, so it has to come
  // out as a space.
  const share = (...files: string[]) => roomNote(cwd, { files, title: 'a_b' }, pixels)

  test('holds the pictures as large as they fit', async () => {
    const files = [1, 2].map((i) => put(`results/${i}.png`, encodePng(noise(1100, 700))))
    const note = await share(...files)
    const [first = '', , ending] = note.split('\n\n')
    expect(ending).toBe('_ImagePelmoria · a b_\n')
    const { width } = decode({
      mediaType: 'image/jpeg',
      data: Buffer.from(first.split(',')[1] ?? '', 'base64'),
    })
    // A width of 1024 is not accepted: two noise pictures are too long at that size, so a smaller
    // step must have been taken. The extra 1,000 characters leave room for the separators and the
    // closing line.
    expect([note.length < 441_000, [768, 512, 384].includes(width)]).toEqual([true, true])
  })

  test('takes six pictures, but no WebP and no clip', async () => {
    // Spreading the string gives seven names. None of these files exists, so the count must be
    // checked before the files.
    await expect(share(...'1234567')).rejects.toThrow(RESULT_COPY.tooMany(6))
    await expect(share(put('results/a.webp', WEBP))).rejects.toThrow(RESULT_COPY.webp)
    await expect(share(put('results/a.mp4', MP4))).rejects.toThrow(RESULT_COPY.noFile)
    await expect(share(put('results/a.png', '\x89PNG broken'))).rejects.toThrow()
  })
})

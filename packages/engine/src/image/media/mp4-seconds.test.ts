/*
 * Checks `mp4Seconds` on small files built box by box, then on a real clip from ffmpeg. Unusable
 * files must give null instead of an error.
 */
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { mp4Seconds } from './mp4-seconds'

/**
 * The size includes the 8 bytes of the header. A case can pass a false one to describe a broken
 * file.
 */
const box = (type: string, body: Buffer = Buffer.alloc(0), size = body.length + 8): Buffer => {
  const head = Buffer.from(`\0\0\0\0${type}`)
  head.writeUInt32BE(size)
  return Buffer.concat([head, body])
}

/**
 * The length is duration divided by time scale: 5500 / 1000 = 5.5 seconds.
 */
const movie = (scale: number, duration: number, before: Buffer = Buffer.alloc(0)) => {
  const header = Buffer.alloc(32)
  header.writeUInt32BE(scale, 12)
  header.writeUInt32BE(duration, 16)
  return box('moov', Buffer.concat([before, box('mvhd', header)]))
}

/**
 * Version 1 of the header has a 64-bit duration, which moves the fields. 2 ** 33 does not fit into
 * 32 bits, so reading half of it would be noticed.
 */
const longMovie = () => {
  const header = Buffer.alloc(32)
  header[0] = 1
  header.writeUInt32BE(10, 20)
  header.writeBigUInt64BE(2n ** 33n, 24)
  return box('moov', box('mvhd', header))
}

/**
 * Size 1 means that the real size follows in 64 bits: 8 + 8 + 4 bytes of content = 20.
 */
const wideBox = () =>
  Buffer.concat([box('free', undefined, 1), Buffer.from([0, 0, 0, 0, 0, 0, 0, 20, 1, 2, 3, 4])])

// Size 0 means that the box reaches to the end of the file. After 64 other boxes the search has
// given up.
test.each<[string, Buffer[], number | null]>([
  ['a length', [box('ftyp'), movie(1000, 5500)], 5.5],
  ['no length yet', [movie(1000, 0)], 0],
  ['no time scale', [movie(0, 5500)], null],
  ['64-bit numbers', [wideBox(), longMovie()], 2 ** 33 / 10],
  ['other boxes first', [movie(10, 25, box('udta', Buffer.alloc(9)))], 2.5],
  ['the last box without a size', [Buffer.concat([Buffer.alloc(4), movie(10, 25).subarray(4)])], 2.5],
  ['64 other boxes first', [...Array.from({ length: 64 }, () => box('free')), movie(10, 25)], null],
  ['a box smaller than its header', [box('free', undefined, 7), movie(10, 25)], null],
  ['a cut-off movie', [movie(10, 25).subarray(0, 30)], null],
  ['a box that runs past the end', [box('mdat', undefined, 1e9)], null],
  ['nothing', [], null],
])('%s', async (_name, boxes, seconds) => {
  const file = path.join(tempFolder(), 'clip.mp4')
  writeFileSync(file, Buffer.concat(boxes))
  expect(await mp4Seconds(file)).toBe(seconds)
})

testWith('ffmpeg')('a real clip', async () => {
  const file = path.join(tempFolder(), 'clip.mov')
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=red:s=16x16:d=2.5:r=10', file])
  expect(await mp4Seconds(file)).toBeCloseTo(2.5, 2)
  // A missing file gives null, too.
  expect(await mp4Seconds(`${file}.missing`)).toBeNull()
})

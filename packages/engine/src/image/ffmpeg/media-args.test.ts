/*
 * Checks the ffmpeg arguments as text, and in the last test runs ffmpeg itself to create a poster.
 */
import { mkdirSync, readdirSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { writeClip } from '../../../testing/clips'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { ffmpegAt } from './ffmpeg-at'
import { make } from './make'
import { concatArgs, posterArgs, trimArgs } from './media-args'

test('H.264 wants even sizes', () => {
  const args = concatArgs(['/a', '/b'], { width: 1281, height: 720 }, false)
  const fit = `scale=iw*sar:ih,scale=1282:720:force_original_aspect_ratio=decrease,pad=1282:720:(ow-iw)/2:(oh-ih)/2,setsar=1,fps=30,format=yuv420p`
  // Two inputs take four arguments and `-filter_complex` the fifth, so the graph is at index 5.
  // The width 1281 is raised to 1282; 720 stays.
  expect(args[5]).toBe(`[0:v:0]${fit}[v0];[1:v:0]${fit}[v1];[v0][v1]concat=n=2:v=1:a=0[v]`)
})

// `String(1e-7)` would give "1e-7", with an exponent.
test.each([
  [1e-7, '0.0000001'],
  [36_000, '36000'],
  [0.1 + 0.2, '0.30000000000000004'],
])('%d seconds are written as %s', (seconds, written) => {
  expect(trimArgs('/a', seconds).slice(0, 2)).toEqual(['-ss', written])
})

testWith('ffmpeg')('a poster is written into any folder', async () => {
  // Without `-update` in `posterArgs`, ffmpeg would take the `%03d` in this folder's name for a
  // number pattern.
  const folder = path.join(tempFolder(), '50%03d off')
  mkdirSync(folder)
  const clip = writeClip(path.join(folder, 'a.mp4'), ['red'], { size: '128x72' })
  const { signal } = new AbortController()
  await make(ffmpegAt('ffmpeg'), 'poster', posterArgs(clip), path.join(folder, 'a.thumb.jpg'), signal)
  expect(readdirSync(folder)).toEqual(['a.mp4', 'a.thumb.jpg'])
})

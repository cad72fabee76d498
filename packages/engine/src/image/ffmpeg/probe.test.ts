import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect } from 'vitest'
import { runFfmpeg, writeClip, writeSound } from '../../../testing/clips'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { ffmpegAt } from './ffmpeg-at'
import { probe } from './probe'

testWith('ffmpeg')('a probe tells length, shown size and sound', async () => {
  const folder = tempFolder()
  const clip = writeClip(path.join(folder, 'Duration: 07:00:00 Stream #9 Video: 77x77.mp4'), ['red', 'blue'])
  const copy = (name: string, ...options: string[]) => {
    const file = path.join(folder, name)
    runFfmpeg('-i', clip, '-c', 'copy', ...options, file)
    return file
  }
  const broken = path.join(folder, 'broken.mp4')
  writeFileSync(broken, 'no clip')

  const { signal } = new AbortController()
  const files = [
    clip,
    copy('titled.mp4', '-metadata', 'title=Duration: 09:00:00\nStream #8 Video: 88x88 Audio:'),
    copy('left.mp4', '-metadata:s:v', 'rotate=90'),
    copy('over.mp4', '-metadata:s:v', 'rotate=180'),
    copy('right.mp4', '-metadata:s:v', 'rotate=270'),
    copy('wide.mp4', '-aspect', '64:9'),
    copy('endless.h264'),
    writeSound(path.join(folder, 'sound.wav'), 400, 1),
    writeClip(path.join(folder, 'loud.webm'), ['red'], { pitch: 400 }),
    broken,
  ]
  const probes = await Promise.all(files.map((file) => probe(ffmpegAt('ffmpeg'), file, signal)))
  expect(probes.map(({ seconds, width, height, audio }) => [seconds, width, height, audio])).toEqual([
    [2, 160, 90, false],
    [2, 160, 90, false],
    [2, 90, 160, false],
    [2, 160, 90, false],
    [2, 90, 160, false],
    [2, 640, 90, false],
    [null, 160, 90, false],
    [1, null, null, true],
    [expect.closeTo(1, 1), 160, 90, true],
    [null, null, null, false],
  ])
})

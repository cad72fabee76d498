/*
 * Installs, reports and removes ffmpeg through the engine's public calls, with a tiny shell script
 * in place of the real program. A local server delivers the archive, and the events collected
 * along the way show the phases in order.
 */
import JSZip from 'jszip'
import { expect } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { serve } from '../../testing/serve'
import { tempFolder } from '../../testing/temp-db'
import { testWith } from '../../testing/test-with'
import { sha256 } from '../core'

testWith('/bin/sh')('the engine installs ffmpeg in the background, and tells when it is there', async () => {
  // The script would run even with an empty PATH: it names the shell by its full path, and echo is
  // built in.
  const program = '#!/bin/sh\necho "ffmpeg version test"\n'
  const zip = new JSZip().file('imageio_ffmpeg/binaries/ffmpeg-test', program)
  const file = Buffer.from(await zip.generateAsync({ type: 'uint8array' }))
  const url = await serve((_, response) => response.end(file))
  const dataDir = tempFolder()
  // The size and the hash are computed from the archive just built, so they match the download.
  // The empty PATH keeps an ffmpeg of this machine from being found.
  const engine = openEngine(dataDir, {
    videoFfmpeg: {
      platform: 'linux',
      arch: 'x64',
      builds: { 'linux-x64': { url, platform: 'any', sha256: sha256(file), bytes: file.length } },
      env: { PATH: '' },
    },
    videoBlender: { find: () => null },
  })
  const phases: unknown[] = []
  engine.onEvent((event) => {
    if (event.type === 'video.ffmpeg') phases.push([event.status.phase, event.status.source])
  })
  expect(await engine.call('video.ffmpeg.status', {})).toMatchObject({ path: null, installable: true })
  expect(await engine.call('video.ffmpeg.install', {})).toEqual({ ok: true })
  // The first call has returned although its install is still running, so a second one is refused.
  await expect(engine.call('video.ffmpeg.install', {})).rejects.toThrow('ffmpeg를 설치하는 중이에요')
  // Polled, because only the events tell when the background install has ended.
  await expect
    .poll(() => phases)
    .toEqual([
      ['installing', null],
      ['idle', 'installed'],
    ])
  expect(await engine.call('video.ffmpeg.status', {})).toMatchObject({ version: 'test' })
  expect(await engine.call('video.ffmpeg.remove', {})).toEqual({ ok: true })
  expect(phases.at(-1)).toEqual(['idle', null])
  expect(await engine.call('video.blender.status', {})).toEqual({ path: null, version: null })
})

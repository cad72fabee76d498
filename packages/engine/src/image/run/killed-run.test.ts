import { startImageProviders } from '@pelmoria/stand-ins/image-providers'
import { expect, onTestFinished, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testProgram } from '../../../testing/test-program'
import { runProcess } from '../../process'

const CLIP_USD = 0.405
const PICTURE_USD = 0.005
const SONG_USD = 0.6

/** The moment of the crash, the ledger after the next start, and the end of the resumed run. */
const KILLS = [
  ['clip', 'promised', { booked: 0, due: 0 }, { state: 'failed', booked: 0 }],
  // The provider makes the clip, but its job was never saved.
  ['clip', 'taken', { booked: CLIP_USD, due: 0 }, { state: 'failed', booked: CLIP_USD }],
  ['clip', 'job saved', { booked: 0, due: CLIP_USD }, { state: 'done', booked: CLIP_USD }],
  ['clip', 'clip made', { booked: 0, due: CLIP_USD }, { state: 'done', booked: CLIP_USD }],
  ['clip', 'price booked', { booked: CLIP_USD, due: 0 }, { state: 'done', booked: CLIP_USD }],
  ['clip', 'clip stored', { booked: CLIP_USD, due: 0 }, { state: 'cached', booked: CLIP_USD }],
  ['song', 'taken', { booked: SONG_USD, due: 0 }, { state: 'failed', booked: SONG_USD }],
  ['song', 'job saved', { booked: 0, due: SONG_USD }, { state: 'done', booked: SONG_USD }],
  ['picture', 'promised', { booked: 0, due: 0 }, { state: 'failed', booked: 0 }],
  ['picture', 'taken', { booked: PICTURE_USD, due: 0 }, { state: 'failed', booked: PICTURE_USD }],
] as const

test('what was ordered is counted once, whenever the application is killed', async () => {
  const program = await testProgram('killed-video-run.ts')
  const providers = await startImageProviders()
  onTestFinished(() => providers.close())
  providers.switches.clip = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
  providers.switches.sound = Buffer.from('RIFF....WAVE')
  // The cases run at the same time, so the provider's totals can be checked only after all of them
  // have ended.
  const ends = KILLS.map(async ([what, step]) => {
    const args = [program, tempFolder(), providers.url, what]
    // A null code means that a signal ended the process. A child that exits by itself fails here.
    expect(await runProcess(process.execPath, [...args, step])).toEqual({
      code: null,
      stdout: '',
      stderr: '',
    })
    // The second start gets the same folder but no step, so it runs to its end and prints what it
    // found.
    return JSON.parse((await runProcess(process.execPath, args)).stdout)
  })
  // Whatever was due after the crash, nothing may remain due after the resumed run.
  expect(await Promise.all(ends)).toEqual(KILLS.map(([, , leftUsd, end]) => ({ leftUsd, ...end, due: 0 })))
  const ordered = KILLS.filter(([, step]) => step !== 'promised')
  // Eight of the ten cases reach the provider. A ninth request would mean that a resumed run had
  // ordered again.
  expect(providers.requests.filter(({ method }) => method === 'POST')).toHaveLength(ordered.length)
  // Five clips, two songs and one picture: 2.025 + 1.2 + 0.005 = 3.23.
  expect(providers.bill.usd).toBeCloseTo(KILLS.reduce((usd, [, , , { booked }]) => usd + booked, 0))
}, 60_000)

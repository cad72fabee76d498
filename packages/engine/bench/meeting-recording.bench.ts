/*
 * Measures whether a long recording with a live transcript keeps gathering memory, and how long
 * the slowest audio piece takes. Loading the module starts one live meeting, and the measurements
 * share it. The same short conversation is sent over and over in pieces, as fast as the engine
 * accepts them, so two hours pass much faster than in real time.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { conversation, meetingPrograms, prepareMeetings } from '@pelmoria/stand-ins/speech'
import { createEngine } from '../src/assembly/create-engine'
import { resampleToRate } from '../src/meeting/resample'

const RATE = 48_000
/** The size of the chunks that the page sends. */
const PIECE_SAMPLES = 24_576

setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')

const dataDir = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(dataDir, { recursive: true, force: true }))
const [programs] = await Promise.all([meetingPrograms(dataDir), prepareMeetings(dataDir)])
const engine = createEngine({
  dataDir,
  pcId: 'pc',
  deps: { ...programs, zunDir: path.join(dataDir, 'assistant') },
})
export const close = () => engine.stop()

await engine.call('apps.install', { id: 'meeting' })
const { meetingId: id } = await engine.call('meeting.start', { source: 'mic', live: true })
const tenSeconds = resampleToRate(
  conversation([
    ['low', 1, 4],
    ['high', 5, 9],
  ]),
  16_000,
  RATE,
)
/**
 * Filled while the memory is measured and reported by the second measurement, which therefore has
 * to come after the first.
 */
let slowest = 0

/** Returns the memory in use afterwards, in megabytes. */
const record = async (minutes: number): Promise<number> => {
  for (let round = 0; round < minutes * 6; round++) {
    // Ten seconds at 48,000 samples a second are 480,000 samples, or 20 pieces. The last is
    // shorter, with 13,056 samples.
    for (let at = 0; at < tenSeconds.length; at += PIECE_SAMPLES) {
      // `slice` copies, so the buffer holds just this piece. With `subarray`, `.buffer` would be
      // the whole ten seconds.
      const pcm = new Uint8Array(tenSeconds.slice(at, at + PIECE_SAMPLES).buffer)
      const begin = performance.now()
      await engine.call('meeting.appendAudio', { id, pcm, sampleRate: RATE })
      slowest = Math.max(slowest, performance.now() - begin)
    }
    await sleep(20) // lets the speech process catch up
  }
  collectGarbage()
  await sleep(100) // buffers are freed in the background
  // Audio buffers lie outside the JavaScript heap, so the heap alone would not show audio that is
  // being kept.
  const { heapUsed, arrayBuffers } = process.memoryUsage()
  return (heapUsed + arrayBuffers) / 1e6
}

const growth = async (): Promise<number> => {
  // The first ten minutes take the engine past its initial growth. The second call continues the
  // same meeting, from minute 10 to 110, and only the difference counts.
  const early = await record(10)
  const late = await record(100)
  // If the transcript stayed empty, the memory would say nothing about a live transcript.
  if ((await engine.call('meeting.live', { id })).lines.length === 0)
    throw new Error('nothing was transcribed')
  return late - early
}

export default {
  'memory gained from minute 10 to minute 110 of a recording with its live transcript': {
    aim: 10,
    unit: 'MB',
    run: growth,
  },
  'the slowest piece of that recording': { aim: 50, run: () => slowest },
}

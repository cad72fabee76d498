// The stand-in models are much faster than the real ones, so our own overhead counts for more here than in use.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import path from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { conversation, meetingPrograms, prepareMeetings, type Turn } from '@pelmoria/stand-ins/speech'
import { createEngine } from '../src/assembly/create-engine'
import { meetingModels } from '../src/meeting/models/catalog'
import { ModelManager, meetingModelFile } from '../src/meeting/models/model-manager'
import { meetingWorkerThreads } from '../src/meeting/processing/processor'
import { loadSpeechLibrary } from '../src/meeting/processing/speech-library'
import { sherpaModulePath } from '../src/meeting/processing/start-worker'
import { requestOf } from '../src/meeting/stt/whisper-wire'
import { readWavPcm16 } from '../src/meeting/wav'
import { envPython } from '../src/python-env'

const MINUTES = 60
/**
 * The turn of the high voice at 30 to 32 lies inside that of the low voice at 23 to 50, so the
 * speaker detection also meets overlapping speech.
 */
const MINUTE: Turn[] = [
  ['low', 0, 14],
  ['high', 15, 22],
  ['low', 23, 50],
  ['high', 30, 32],
  ['high', 52, 59],
]

const dataDir = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(dataDir, { recursive: true, force: true }))
/**
 * The engine below is given these programs and the same data folder, so both preparations must be
 * complete before it is created.
 */
const [programs] = await Promise.all([meetingPrograms(dataDir), prepareMeetings(dataDir)])
const engine = createEngine({
  dataDir,
  pcId: 'pc',
  deps: { ...programs, zunDir: path.join(dataDir, 'assistant') },
})
export const close = () => engine.stop()

await engine.call('apps.install', { id: 'meeting' })
const { meetingId: id } = await engine.call('meeting.start', { source: 'import' })
const pcm = new Uint8Array(conversation(MINUTE).buffer)
// The same minute is appended 60 times, which gives an hour of audio without holding an hour in
// memory here.
for (let minute = 0; minute < MINUTES; minute++)
  await engine.call('meeting.appendAudio', { id, pcm, sampleRate: 16_000 })
// The recording is ended here, before either measurement, so both work on a finished file.
await engine.call('meeting.stop', { id })

/** The speech library's speaker detection, then the transcription script on the whole file. */
const bare = async (): Promise<void> => {
  // Reads the recording that the engine stored, so both sides of the comparison process the same
  // audio. The meeting must therefore have been recorded first.
  const wav = path.join(dataDir, 'meetings', id, 'audio.wav')
  const models = new ModelManager({ modelsDir: path.join(dataDir, 'speech-models') })
  const { segmentation, embedding, stt } = meetingModels()
  const library = loadSpeechLibrary(sherpaModulePath(programs.nativeModulesDir))
  // The thread count comes from the engine's own function, so that a different number of threads
  // does not distort the comparison.
  const settings = {
    numThreads: meetingWorkerThreads(availableParallelism()),
    debug: 0,
    provider: 'cpu',
  } as const
  // With -1 the number of speakers is left open, and the clustering threshold decides how many
  // there are.
  const diarization = library.createOfflineSpeakerDiarization({
    segmentation: { pyannote: { model: meetingModelFile(models, segmentation) }, ...settings },
    embedding: { model: meetingModelFile(models, embedding), ...settings },
    clustering: { numClusters: -1, threshold: 0.5 },
    minDurationOn: 0.2,
    minDurationOff: 0.5,
  })
  await library.offlineSpeakerDiarizationProcessAsync(diarization, readWavPcm16(wav), () => 0)
  // The call blocks this thread until the script ends, which does no harm because nothing else is
  // measured meanwhile. The result with its word times can be long, so `maxBuffer` is raised to
  // 100 MB; Node's default of 1 MB would end the script once its output exceeded it.
  const { stdout } = spawnSync(
    envPython(path.join(dataDir, 'meeting-stt')),
    ['-I', programs.meetingSttScript, '--model', models.dirOf(stt)],
    { input: JSON.stringify(requestOf(1, { wav, offsetSec: 0, words: true })), maxBuffer: 1e8 },
  )
  // A script that failed early would make the bare side look fast and the engine slow.
  if (!stdout.includes('"result"')) throw new Error('the script gave no result')
}

/**
 * Shared by both measurements: `throughEngine` fills it, and the second measurement reads its
 * maximum. That one means something only after the first has run. The values are in nanoseconds,
 * so dividing by 1e6 gives milliseconds.
 */
const stalls = monitorEventLoopDelay({ resolution: 1 })

const throughEngine = async (): Promise<void> => {
  // Listens before the processing is requested, so that a quick end is not missed. Changes that
  // still report `processing` are passed over; any other status than `done` rejects with the
  // meeting's error.
  const ended = new Promise<void>((resolve, reject) =>
    engine.onEvent((event) => {
      if (event.type !== 'meeting.changed' || event.meeting.status === 'processing') return
      // A timer, so that the last save is included.
      if (event.meeting.status === 'done') setTimeout(resolve, 5)
      else reject(new Error(String(event.meeting.error)))
    }),
  )
  // Enabled only around the processing, so that neither the preparation nor the blocking script of
  // the bare side counts as a stall.
  stalls.enable()
  await engine.call('meeting.process', { id })
  await ended
  stalls.disable()
}

const timeOf = async (task: () => Promise<void>): Promise<number> => {
  const begin = performance.now()
  await task()
  return performance.now() - begin
}

export default {
  // Only once each, since each run takes about a minute.
  'processing an hour, against the bare library and script': {
    aim: 120,
    unit: '%',
    limitMs: 20 * 60_000,
    // Gives a percentage: 72 seconds through the engine against 60 seconds bare would be 120,
    // exactly the aim. The engine's side runs first.
    run: async () => (100 * (await timeOf(throughEngine))) / (await timeOf(bare)),
  },
  'the longest stall of the engine meanwhile': { aim: 50, run: () => stalls.max / 1e6 },
}

/*
 * Drives the meeting processor with workers that do nothing by themselves: each test says which
 * messages, errors and exits come, and when. The fixture supplies the store and collects the
 * statuses and progress that were emitted, and its `process` resolves to "done" or to the error
 * text. Most steps depend on order, since a job waits for its meeting's previous worker to exit. A
 * test that runs a second job must therefore emit "exit" on the first worker.
 */
import { EventEmitter } from 'node:events'
import { rmSync } from 'node:fs'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { MeetingRecord } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type ProcessorDeps, processorFixture } from '../../../testing/processor-fixture'
import { DISK_FULL } from '../../core'
import type { FromWorker, ToWorker } from './messages'
import { meetingSttThreads, meetingWorkerThreads } from './processor'

const CANCELLED = 'meeting_process_cancelled'
/**
 * The embedding equals the vector of the profile "known" in the first test, which is why that
 * voice is matched.
 */
const RESULT: FromWorker = {
  type: 'result',
  segments: [{ start: 0, end: 4, speaker: 0 }],
  runs: [{ start: 0, end: 4, speaker: 0, text: '가', lang: '' }],
  clusters: [{ speaker: 0, seconds: 4, embedding: [1, 0] }],
  diarMs: 1,
  sttMs: 2,
}

/**
 * Stands in for the worker thread: `posted` keeps what the processor sent, and `say` delivers a
 * message as if the thread had sent it.
 */
class ScriptedWorker extends EventEmitter {
  readonly posted: ToWorker[] = []
  readonly postMessage = (message: ToWorker) => void this.posted.push(message)
  readonly say = (message: FromWorker) => this.emit('message', message)
}

/**
 * Returns a function that throws only when called, so it can replace a dependency.
 */
const throwing = (message: string) => () => {
  throw new Error(message)
}

const throwDiskFull = () => {
  throw Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' })
}

const setUp = async (deps: Partial<ProcessorDeps> = {}, detail?: Partial<MeetingRecord>) => {
  const workers: ScriptedWorker[] = []
  const startWorker = () => workers[workers.push(new ScriptedWorker()) - 1] as ScriptedWorker
  const fixture = await processorFixture(new Float32Array(), { startWorker, ...deps }, detail)
  // Ends every worker after the test, so that no promise for an exit stays pending.
  onTestFinished(() => {
    for (const worker of workers) worker.emit('exit', 0)
  })
  // Polls, because the processor starts a worker only after it has awaited the check of the
  // models.
  const worker = (index = 0) => vi.waitUntil(() => workers[index], { interval: 1, timeout: 15_000 })
  return { ...fixture, workers, worker }
}

test('a job reports its estimate, matches the voices, and keeps a note that came meanwhile', async () => {
  const loadProfiles = () => [{ id: 'known', name: '민준', vectors: [{ v: [1, 0] }] }]
  const detail = { status: 'failed', error: 'earlier', durationSec: 600, numClustersHint: 3 } as const
  const { processor, process, store, id, record, worker, statuses, progress } = await setUp(
    { loadProfiles },
    detail,
  )
  const outcome = process()
  const thread = await worker()
  expect(thread.posted).toMatchObject([{ type: 'process', numClusters: 3, wavPath: store.audioPath(id) }])
  // The first job is still running, so the second call is refused and leaves it undisturbed.
  expect(await process()).toBe('meeting_already_processing')

  thread.say({ type: 'progress', stage: 'diarize', done: 0, total: 0 })
  thread.say({ type: 'progress', stage: 'stt', done: 1, total: 2 })
  thread.say({ type: 'progress', stage: 'embed', done: 2, total: 2 })
  // Saved while the worker runs. It survives because the result is merged into the latest record,
  // not into the one the job began with.
  store.save({ ...record(), notes: [{ id: 'note', at: 1, text: '메모', createdAt: 0 }] })
  thread.say(RESULT)
  expect([await outcome, statuses, processor.isProcessing(id)]).toEqual([
    'done',
    ['processing', 'done'],
    false,
  ])
  expect(progress.map(({ etaSec }) => etaSec)).toEqual([220, 95, 0])
  expect(record()).toMatchObject({
    minutesPath: 'minutes.md',
    notes: [{ text: '메모' }],
    clusters: [{ label: '민준', autoMatched: true }],
    log: { diarMs: 1, sttMs: 2, threads: 2 },
  })
  // The earlier error was dropped when the status became "processing".
  expect(record().error).toBeUndefined()
})

// The audio is gone in every row, so the first three also show that the status is checked before
// the audio. A refusal comes before any status is set.
test.for([
  ['processing', 'meeting_already_processing'],
  ['recording', 'meeting_still_recording'],
  ['done', 'meeting_already_done'],
  ['recorded', 'meeting_audio_missing'],
] as const)('a meeting that is %s and has no audio is refused with %s', async ([status, error]) => {
  const { process, store, id, statuses } = await setUp({}, { status })
  store.deleteAudio(id)
  expect([await process(), statuses]).toEqual([error, []])
})

// Missing models are the one failure that leads back to "recorded" instead of "failed".
test('without the environment or a model the meeting stays recorded', async () => {
  const noPython = await setUp({ stt: { python: () => null, script: '', scratch: '' } })
  const noModels = await setUp()
  rmSync(noModels.modelsDir, { recursive: true })
  for (const { process, record } of [noPython, noModels]) {
    await process()
    expect(record()).toMatchObject({ status: 'recorded', error: 'meeting_models_missing' })
  }
})

// The first two rows fail before a worker exists, so they have no action. In the last, the result
// is already saved when writing the minutes throws.
test.for<[string, Partial<ProcessorDeps>, ((worker: ScriptedWorker) => void)?]>([
  ['meeting_worker_missing', { stt: null }],
  ['no thread', { startWorker: throwing('no thread') }],
  ['whisper_exited:1', {}, (worker) => worker.say({ type: 'error', error: 'whisper_exited:1' })],
  ['out of memory', {}, (worker) => worker.emit('error', new Error('out of memory'))],
  ['meeting_worker_exited:1', {}, (worker) => worker.emit('exit', 1)],
  ['no minutes', { writeMinutes: throwing('no minutes') }, (worker) => worker.say(RESULT)],
])('"%s" fails the meeting, which can be processed again', async ([error, deps, act]) => {
  const { processor, process, id, record, worker } = await setUp(deps)
  const outcome = process()
  if (act) act(await worker())
  expect([await outcome, record()]).toMatchObject([error, { status: 'failed', error }])
  expect(() => processor.validate(id)).not.toThrow()
})

// The first round fails through the worker's error code, the second through the database. The
// database breaks only inside `writeMinutes`, so all earlier saves work.
test('on a full disk the meeting fails in plain words and keeps its audio, even when that was to go', async () => {
  const { processor, process, store, db, id, record, worker } = await setUp({
    writeMinutes() {
      vi.spyOn(db, 'prepare').mockImplementation(throwDiskFull)
      return 'minutes.md'
    },
  })
  store.setSettings({ audioRetention: 'after-minutes' })
  for (const [index, answer] of [
    { type: 'error', error: 'ENOSPC', code: 'ENOSPC' } as const,
    RESULT,
  ].entries()) {
    const outcome = process()
    const thread = await worker(index)
    thread.say(answer)
    await outcome
    // Without this exit the second round would wait for the old worker and never start its own.
    thread.emit('exit', 0)
    expect(record()).toMatchObject({ status: 'failed', error: DISK_FULL })
    // Would throw "meeting_audio_missing" if the failed attempt had deleted the audio.
    expect(() => processor.validate(id)).not.toThrow()
  }
})

// The listener is called after the `try` block, so its error cannot turn "done" into "failed".
test('a listener that throws does not fail a meeting that is done', async () => {
  const { process, record, worker } = await setUp({
    emitRecord: ({ status }) => status === 'done' && throwing('listener')(),
  })
  const outcome = process()
  ;(await worker()).say(RESULT)
  await outcome
  expect(record().status).toBe('done')
})

test('a cancel answers at once; late messages are ignored, and the next job waits for the old worker', async () => {
  const { processor, process, id, record, worker, workers, statuses, progress } = await setUp()
  const first = process()
  const old = await worker()
  processor.cancel(id)
  const second = process()
  old.say({ type: 'progress', stage: 'stt', done: 1, total: 2 })
  old.say(RESULT)
  // Gives the second job a chance to start too early; the count of workers below must still be 1.
  await nextTurn()
  expect([await first, old.posted.at(-1), progress, workers.length]).toEqual([
    CANCELLED,
    { type: 'cancel' },
    [],
    1,
  ])
  // The end of the first job must not remove the entry of the second, which has the same meeting
  // id.
  expect([processor.isProcessing(id), record().runs]).toEqual([true, []])

  old.emit('exit', 0)
  ;(await worker(1)).say(RESULT)
  expect([await second, statuses]).toEqual(['done', ['processing', 'recorded', 'processing', 'done']])
})

test('a cancel right before the minutes are written comes through', async () => {
  const writeMinutes = vi.fn(() => 'minutes.md')
  const { processor, process, store, id, record, worker } = await setUp({ writeMinutes })
  const outcome = process()
  const thread = await worker()
  const save = store.save.bind(store)
  // The first `save` after the spy stores the result. The microtask cancels right after it, before
  // the processor's pause of one turn is over.
  vi.spyOn(store, 'save').mockImplementationOnce((result) => {
    queueMicrotask(() => processor.cancel(id))
    return save(result)
  })
  thread.say(RESULT)
  expect([await outcome, record().status]).toEqual([CANCELLED, 'recorded'])
  expect(writeMinutes).not.toHaveBeenCalled()
})

// The cancel comes from inside the check, so the job has to look at its signal again before it
// starts a thread.
test('a cancel while the models are checked starts no worker', async () => {
  const { processor, process, id, record, workers } = await setUp({
    stt: {
      python() {
        processor.cancel(id)
        return 'python'
      },
      script: '',
      scratch: '',
    },
  })
  expect(await process()).toBe(CANCELLED)
  await nextTurn()
  expect([workers, record().status]).toEqual([[], 'recorded'])
})

test('stopping changes no status, and waits for the worker', async () => {
  const { processor, process, worker, statuses } = await setUp()
  const outcome = process()
  const thread = await worker()
  const stopped = processor.stop().then(() => 'stopped')
  // The race is lost by `stop` as long as the worker has not exited.
  expect(await Promise.race([stopped, nextTurn('waiting')])).toBe('waiting')
  thread.emit('exit', 0)
  await stopped
  expect([await outcome, thread.posted.at(-1), statuses]).toEqual([
    CANCELLED,
    { type: 'cancel' },
    ['processing'],
  ])
})

// Half the processors, at least 2: 7 gives 3 for both, while 32 gives 16, cut to 4 and 8.
test('the thread counts follow the processors within bounds', () => {
  expect([2, 7, 32].map((count) => [meetingWorkerThreads(count), meetingSttThreads(count)])).toEqual([
    [2, 2],
    [3, 3],
    [4, 8],
  ])
})

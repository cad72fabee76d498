// Runs the real speech library in its thread, and the real speech-to-text script under Python.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { MeetingRecord } from '@pelmoria/contract'
import { conversation, meetingPrograms, type Turn, writeSttEnv } from '@pelmoria/stand-ins/speech'
import { expect, vi } from 'vitest'
import { type ProcessorDeps, processorFixture } from '../../../testing/processor-fixture'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { sherpaModulePath, startMeetingWorker } from './start-worker'

const test = testWith('python3')
// Each test builds the worker and runs speech models, which takes long on a busy machine.
vi.setConfig({ testTimeout: 120_000 })

/** `source` is Python code that replaces the speech-to-text script. */
const setUp = async (
  turns: Turn[],
  { source, ...deps }: Partial<ProcessorDeps> & { source?: string } = {},
) => {
  const folder = tempFolder()
  const [programs, python] = await Promise.all([meetingPrograms(folder), writeSttEnv(folder)])
  const script = source ? path.join(folder, 'script.py') : programs.meetingSttScript
  if (source) writeFileSync(script, source)
  // The speech-to-text child gets this folder to work in. A test can tell from its absence that no
  // child was started.
  const scratch = path.join(folder, 'scratch')
  // The length is given only for a conversation without turns. `deps` is spread last, so a test
  // can replace any of the defaults.
  const fixture = await processorFixture(conversation(turns, turns.length > 0 ? undefined : 5), {
    stt: { python: () => python, script, scratch },
    startWorker: () => startMeetingWorker(programs.meetingWorkerPath, programs.nativeModulesDir),
    threads: 1,
    ...deps,
  })
  return { ...fixture, scratch }
}

/** Each run with its times in whole seconds, and its words without spaces. */
const said = ({ runs }: MeetingRecord) =>
  runs.map(({ speaker, start, end, text }) => [
    speaker,
    Math.round(start),
    Math.round(end),
    text.replaceAll(' ', ''),
  ])

test('two voices get their own words, an interjection too, and one of them is known in the next meeting', async () => {
  const first = await setUp([
    ['low', 1, 37],
    ['high', 10, 12],
    ['high', 40, 46],
  ])
  expect(await first.process()).toBe('done')
  // The long turn comes back in two runs, cut at second 19. The first lasts 18 seconds but has 16
  // syllables, because the two seconds of the interjection went to the other speaker.
  expect(said(first.record())).toEqual([
    [0, 1, 19, '가'.repeat(16)],
    [1, 10, 12, '나나'],
    [0, 19, 37, '가'.repeat(18)],
    [1, 40, 46, '나'.repeat(6)],
  ])
  // The stages may not mix or go back, since the estimate of the time left gives each its own
  // range.
  expect(first.progress.map(({ stage }) => stage).join(' ')).toMatch(/^(diarize )+(stt )+embed embed$/)
  // Two `embed` messages follow, so the third from the end is the last one of `stt`, which must
  // reach its total.
  expect(first.progress.at(-3)).toMatchObject({ done: 48, total: 48 })

  // The embedding of the high voice serves as the stored profile. In the next meeting that voice
  // speaks first, so the match must come from its sound and not from its position.
  const vectors = [{ v: first.record().clusters[1]?.embedding ?? [] }]
  const next = await setUp(
    [
      ['high', 1, 7],
      ['low', 9, 15],
    ],
    { loadProfiles: () => [{ id: 'high', name: '서연', vectors }] },
  )
  await next.process()
  expect(next.record().clusters.map(({ label, embedding }) => [label, embedding?.length])).toEqual([
    ['서연', 192],
    ['화자 2', 192],
  ])
})

test('a run that got no words is transcribed alone, and a short speaker has no embedding', async () => {
  // This script answers with what it was sent: the offset, then the length in seconds. Base64
  // length times 3/4 gives bytes, and 32,000 bytes are one second of 16-bit sound at 16 kHz.
  const source = `import json, sys
print('{"type": "ready"}', flush=True)
for request in map(json.loads, sys.stdin):
    text = '%.1f+%.1f' % (request['offset'], len(request.get('pcm', '')) * 3 / 4 / 32000)
    print(json.dumps(dict(type='result', id=request['id'], segments=[dict(start=0, end=1, text=text)])), flush=True)`
  const { process, record } = await setUp(
    [
      ['low', 1.05, 3],
      ['high', 6, 7],
    ],
    { source },
  )
  await process()
  // `0.8+2.5` is a piece from about 0.8 to 3.3 seconds: the first run with a small margin on both
  // sides. A piece shared with the second run would have to reach second 7.
  expect(said(record()).map(([, , , text]) => text)).toEqual(['0.8+2.5', ''])
  // The speakers talk for about two seconds and one second, too little for an embedding.
  expect(record().clusters.map(({ embedding }) => embedding)).toEqual([null, null])
})

test('silence is done without a speech-to-text child, and a file that is no WAV fails', async () => {
  const { process, record, scratch, store, id } = await setUp([])
  const audio = readFileSync(store.audioPath(id))
  writeFileSync(store.audioPath(id), 'no sound')
  expect(await process()).toBe('meeting_wav_invalid')
  writeFileSync(store.audioPath(id), audio)
  // The elements are evaluated in order, so the record is read after the job has ended. The same
  // meeting must succeed once its file is whole again.
  expect([await process(), record().runs, record().clusters, existsSync(scratch)]).toEqual([
    'done',
    [],
    [],
    false,
  ])
})

test('a cancel during the diarisation leaves the meeting ready for the next job', async () => {
  // Only the first progress message cancels, and it comes from the diarisation. The second job
  // must then run undisturbed.
  const emitProgress = vi.fn().mockImplementationOnce(() => processor.cancel(id))
  const { processor, process, id, statuses } = await setUp([['low', 1, 20]], { emitProgress })
  expect([await process(), await process()]).toEqual(['meeting_process_cancelled', 'done'])
  expect(statuses).toEqual(['processing', 'recorded', 'processing', 'done'])
})

/** A processor with a fake speech library, whose diarization runs `code`. */
const withDiarization = async (code: string) => {
  const folder = tempFolder()
  const { meetingWorkerPath } = await meetingPrograms(folder)
  // The fake takes the place where the worker looks for the native module, so the rest of the
  // path, with its thread and child process, is real.
  mkdirSync(sherpaModulePath(folder))
  // `code` becomes the body of the promise and can use `handle`, `samples`, `report` and
  // `resolve`. As long as it does not resolve, the diarisation keeps running.
  writeFileSync(
    path.join(sherpaModulePath(folder), 'index.js'),
    `exports.createOfflineSpeakerDiarization = () => ({})
     exports.offlineSpeakerDiarizationProcessAsync = (handle, samples, report) => new Promise((resolve) => { ${code} })`,
  )
  return processorFixture(new Float32Array(), {
    startWorker: () => startMeetingWorker(meetingWorkerPath, folder),
  })
}

test('a stop ends a diarisation that would take long, and changes no status', async () => {
  // The child reports its own process id as the `total` of a progress message, which is how the
  // test learns which process to look for.
  const { processor, process: start, progress, statuses } = await withDiarization('report(0, process.pid)')
  // Not awaited, because the diarisation has no end of its own.
  void start()
  const { total: pid } = await vi.waitUntil(() => progress[0], 60_000)
  await processor.stop()
  // Signal 0 only asks whether the process exists. There is no waiting here: by the time `stop`
  // resolves, the child must be gone.
  expect(() => process.kill(pid, 0)).toThrow('ESRCH')
  // The status stays at processing, which lets the next start of the engine recognise the
  // unfinished job.
  expect(statuses).toEqual(['processing'])
})

test('a library that ends its process fails the meeting alone', async () => {
  const { process } = await withDiarization('process.exit(255)')
  // The exit code is that of the child process. The thread and the test's own process live on and
  // can report it.
  expect(await process()).toBe('meeting_worker_exited:255')
})

test('the handle of a running diarisation outlives a garbage collection', async () => {
  // Once the fake drops its handle, only the `held` list of the diarisation keeps the object
  // alive. The collection waits for `setImmediate`, because a new WeakRef protects its target
  // until the current task ends. A fresh context is needed to get `gc`, as this one was created
  // before the flag was set. A lost handle ends the child with 139 and fails the meeting.
  const { process } = await withDiarization(`
    const kept = new WeakRef(handle)
    handle = null
    require('node:v8').setFlagsFromString('--expose-gc')
    setImmediate(() => {
      require('node:vm').runInNewContext('gc')()
      resolve(kept.deref() ? [] : process.exit(139))
    })`)
  expect(await process()).toBe('done')
})

test('a cancel during the transcription kills the child', async () => {
  // The script does not say that it is ready and sleeps for ten minutes, so only a kill can end it
  // in time.
  const source = `import os, time\nopen(os.environ['HOME'] + '/pid', 'w').write(str(os.getpid()))\ntime.sleep(600)`
  const { processor, process: start, id, record, scratch } = await setUp([['low', 1, 3]], { source })
  const outcome = start()
  // Retries while the file is missing, and also while it is still empty, which reads as 0.
  const pid = await vi.waitFor(() => {
    const written = Number(readFileSync(path.join(scratch, 'pid'), 'utf8'))
    expect(written).toBeGreaterThan(0)
    return written
  })
  processor.cancel(id)
  expect([await outcome, record().status]).toEqual(['meeting_process_cancelled', 'recorded'])
  // The job may report its cancellation slightly before the system has removed the process, hence
  // the retries.
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'))
})

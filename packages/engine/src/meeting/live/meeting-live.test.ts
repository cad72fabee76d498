/*
 * Runs live transcription and questions against a worker and a copilot that are driven by hand.
 * Posted messages and emitted events are recorded, and each test decides when a reply arrives, so
 * states of waiting can be held and looked at. Files go to a temporary folder, which shows what is
 * stored and what a second instance reads back.
 */
import { rmSync } from 'node:fs'
import type { EngineEvent } from '@pelmoria/contract'
import { conversation } from '@pelmoria/stand-ins/speech'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { readAsks, writeAsks } from './live-files'
import type { FromLiveWorker, ToLiveWorker } from './live-worker'
import { createMeetingLive, type MeetingLiveDeps } from './meeting-live'
import type { CopilotAnswer } from './questions'
import { LIVE_COPY } from './texts'

const setUp = (given: Partial<MeetingLiveDeps> = {}) => {
  const dir = tempFolder()
  const posted: ToLiveWorker[] = []
  const events: EngineEvent[] = []
  // Resolvers of the open questions, oldest first. Awaiting `answer` also gives the code that
  // stores the answer its turn before the test goes on.
  const answers: ((answer: CopilotAnswer) => void)[] = []
  const log = vi.fn()
  let listener: (message: FromLiveWorker) => void
  const deps: MeetingLiveDeps = {
    dirOf: () => dir,
    titleOf: () => '회의',
    modelReady: async () => true,
    startWorker: () => ({
      post: (message) => posted.push(message),
      onMessage: (given) => {
        listener = given
      },
    }),
    ask: () => new Promise((resolve) => answers.push(resolve)),
    emit: (event) => events.push(event),
    now: () => 5,
    log,
    ...given,
  }
  const live = createMeetingLive(deps)
  return {
    live,
    deps,
    dir,
    posted,
    events,
    log,
    /** Records speech of these lengths in seconds, each with a second of silence before and after it. */
    say(...lengths: number[]) {
      for (const seconds of lengths) live.push('m', conversation([['low', 1, 1 + seconds]]), 16_000)
    },
    reply: (message: FromLiveWorker) => listener(message),
    answer: async (answer: CopilotAnswer) => answers.shift()?.(answer),
    batches: () =>
      posted.flatMap((one) => (one.type === 'decode' ? Math.round(one.samples.length / 16_000) : [])),
    // One entry per live event: the text of its line, or the state if it has no line.
    told: () =>
      events.flatMap((one) => (one.type === 'meeting.live' ? (one.lines[0]?.text ?? one.state) : [])),
  }
}

const fails = () => {
  throw new Error('no')
}

test.each([
  ['unavailable', { startWorker: undefined }],
  ['models', { modelReady: async () => false }],
  ['models', { modelReady: async () => fails() }],
  ['unavailable', { startWorker: fails }],
])('a lane that cannot run is "%s" and takes no sound', async (state, given) => {
  const { live, say, told, posted } = setUp(given)
  await live.begin('m')
  say(1)
  live.end('m')
  // The state ends as 'off' because ending the recording removes the lane, and a meeting without a
  // lane counts as off.
  expect([told(), posted, live.view('m').state]).toEqual([[state], [], 'off'])
})

test('waiting pieces go in batches of 25 seconds, and are still transcribed after the end', async () => {
  const { live, say, reply, batches, told, posted } = setUp()
  await live.begin('m')
  // These 960 samples last 0.06 seconds. Speech after them must still be found, and they count
  // towards the times below.
  live.push('m', new Float32Array(960).fill(Number.NaN), 16_000)
  // The first piece goes out at once and the others wait for its reply. The two of 10 seconds then
  // share a batch; the 6 more would pass 25 seconds, so they go alone.
  say(1, 10, 10, 6)
  live.end('m')
  reply({ type: 'decoded', id: 1, text: ' ' })
  // Batch 2 is in flight by now, so a second reply to batch 1 must be ignored.
  reply({ type: 'decoded', id: 1, text: '늦은 답' })
  reply({ type: 'error', id: 2, error: 'lost' })
  reply({ type: 'decoded', id: 3, text: ' 끝 ' })
  expect([batches(), told(), posted.at(-1)]).toEqual([[1, 21, 6], ['live', '끝', 'off'], { type: 'close' }])
  // The last speech begins after 0.06 + 3 + 12 + 12 seconds and its own second of silence, at
  // 28.06, and ends at 34.06. The stored bounds lie a little outside that.
  expect(live.view('m').lines).toEqual([{ start: 27.84, end: 34.29, text: '끝' }])
})

test('a slow worker loses the oldest pieces, which is said once; a stop ends it at once', async () => {
  const { live, say, reply, batches, told, log } = setUp()
  await live.begin('m')
  // One piece is in flight while six more arrive. Only four may wait, so both pieces of 9 seconds
  // are dropped, and the four short ones go out as one batch of about 10 seconds.
  say(1, 9, 9, 2, 2, 2, 2)
  reply({ type: 'decoded', id: 1, text: '' })
  await live.stop()
  expect([batches(), told()]).toEqual([
    [1, 10],
    ['live', 'behind'],
  ])
  // The 41 seconds include the silence: 3 + 11 + 11 + 4 × 4. The state is still 'behind', since
  // stopping at once does not set 'off'.
  expect(log).toHaveBeenLastCalledWith('meeting.live', { id: 'm', heardSec: 41, skipped: 2, state: 'behind' })
})

test('the end of the child makes the lane unavailable until the recording ends; an end during its start starts none', async () => {
  const { live, reply, told } = setUp()
  await live.begin('m')
  reply({ type: 'error', id: null, error: 'whisper_exited:1' })
  // The failed lane stays in place until the recording ends, so a page opened now still learns the
  // state.
  expect(live.view('m').state).toBe('unavailable')
  live.end('m')
  expect(live.view('m').state).toBe('off')
  const starting = live.begin('next')
  // `begin` is still waiting for the model check here, so no worker exists yet. It must notice the
  // end after its wait and start none, which is why 'next' adds no event.
  live.end('next')
  await starting
  expect(told()).toEqual(['live', 'unavailable'])
})

test('one question at a time, at most a hundred; failures become answers', async () => {
  const { live, deps, dir, answer } = setUp()
  expect(() => live.ask('m', '  ')).toThrow(LIVE_COPY.empty)
  const first = live.ask('m', '가'.repeat(2500))
  expect(first.question).toHaveLength(2000)
  expect(() => live.ask('m', '또')).toThrow(LIVE_COPY.busy)
  // A second instance on the same folder does not know of the open question, as after a restart,
  // so it shows the stored 'answering' as failed. The file is left alone, and the real answer can
  // still replace the entry.
  const afterRestart = createMeetingLive(deps).view('m').asks
  expect(afterRestart).toMatchObject([{ status: 'failed', answer: LIVE_COPY.failed }])
  await answer({ ok: false, error: 'timeout' })
  live.ask('m', '또')
  await answer({ ok: false, error: 'error' })
  live.ask('m', '또')
  await answer({ ok: false, error: 'rate_limit' })
  expect(readAsks(dir).map((ask) => ask.answer)).toEqual([
    LIVE_COPY.timeout,
    LIVE_COPY.failed,
    LIVE_COPY.limit,
  ])
  // The limit counts the entries in the file, whatever their status.
  writeAsks(dir, Array(100).fill(first))
  expect(() => live.ask('m', '또')).toThrow(LIVE_COPY.full)
})

test('the answer for a deleted meeting is dropped', async () => {
  const { live, dir, answer, events } = setUp()
  live.ask('m', '질문')
  rmSync(dir, { recursive: true })
  await answer({ ok: true, text: '답' })
  // The one event is the question itself. With the folder gone, the answer is neither stored nor
  // sent.
  expect(events).toHaveLength(1)
})

/*
 * Drives one page's recorder from start to stop against a scripted engine and microphone, and
 * checks what reaches the engine and what the person would see. Tests push sound or a failure in,
 * let pending promises settle, then read the shared `recorderStore`, directly or through `bar`,
 * and the engine's log of methods and pieces. Scripted answers must be in place before the call
 * that they serve. The length of each sent piece shows how sound was joined, padded or dropped.
 */
import type { EngineClient, ShellMeetingTab } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  flushPromises,
  meetingView,
  scriptedEngine,
  scriptedMicrophone,
} from '../../../testing/scripted-meetings'
import { deriveRecordingBar } from './derived'
import {
  beginStopMeeting,
  confirmStopMeeting,
  reconnectMeetingCapture,
  startMeetingRecording,
} from './recording'
import { recorderStore } from './store'

const bar = () => deriveRecordingBar(recorderStore.state(), {} as EngineClient)
/**
 * Gives a function instead of a rejected promise, so the rejection arises only when the engine is
 * called and each call gets its own.
 */
const fail = (message: string) => () => Promise.reject(new Error(message))

const record = async (answers?: Parameters<typeof scriptedEngine>[0], meetingTab?: ShellMeetingTab) => {
  const microphone = scriptedMicrophone()
  const engine = await scriptedEngine(answers)
  await startMeetingRecording(engine.client, { meetingTab })
  // A piece from the PC's own page has 4 bytes per sample at 48,000 samples a second, so a length
  // of 48,000 counts as 0.25 s.
  const seconds = () => engine.pieces().map(({ pcm }) => Number(pcm?.length) / 4 / 48_000)
  return { microphone, seconds, ...engine }
}

test('a lost microphone is reconnected after half a second of silence, and the stop sends what is left', async () => {
  const { microphone, seconds, methods } = await record()
  microphone.speak(0.25)
  microphone.unplug()
  microphone.refusal = 'NotFoundError'
  await reconnectMeetingCapture()
  expect(bar()).toEqual({ kind: 'lost', seconds: 0.25, error: '마이크를 다시 연결하지 못했어요' })

  microphone.refusal = undefined
  // Two reconnects at once must act as one: the pieces below hold a single half second of silence,
  // and no microphone stays open after the stop.
  await Promise.all([reconnectMeetingCapture(), reconnectMeetingCapture()])
  for (const length of [0.375, 0.375, 0.125]) microphone.speak(length)
  expect(bar()).toMatchObject({ kind: 'recording', seconds: 1 })
  await beginStopMeeting()
  // The 0.5 is the inserted silence. The first 0.375 s is too short to go alone and leaves with
  // the second as 0.75 s; the last 0.125 s goes only with the stop. The bar's 1 second is 0.25 +
  // 0.75, without the silence.
  expect(seconds()).toEqual([0.25, 0.5, 0.75, 0.125])
  expect(methods()).toContain('noteCaptureGap')
  expect(methods().slice(-2)).toEqual(['stop', 'process'])
  expect([microphone.open, bar()?.kind]).toEqual([0, 'processing'])
})

test('another microphone takes the place of a lost one, as soon as there is one', async () => {
  const { microphone, seconds } = await record()
  microphone.speak(1)
  microphone.unplug()
  await flushPromises()
  expect(bar()?.kind).toBe('recording')
  microphone.speak(1)
  microphone.refusal = 'NotFoundError'
  microphone.unplug()
  await flushPromises()
  expect(bar()).toMatchObject({ kind: 'lost', error: '마이크를 다시 연결하지 못했어요' })
  microphone.refusal = undefined
  // Plugging in is enough here: the lost recording resumes without a call to
  // `reconnectMeetingCapture`. Each of the two returns adds its own 0.5 s of silence to the
  // pieces.
  microphone.plugIn()
  await flushPromises()
  microphone.speak(1)
  await flushPromises()
  expect([bar()?.kind, microphone.open, seconds()]).toEqual(['recording', 1, [1, 0.5, 1, 0.5, 1]])
})

test('a device numbers its pieces, and keeps what it heard while the meeting was started', async () => {
  const microphone = scriptedMicrophone()
  // Speaks while the engine is still answering `start`, when there is no meeting id to send under.
  // That second is kept and joins the next 0.5 s, which makes the first piece 1.5 s.
  const start = () => microphone.speak(1) && { meetingId: 'm' }
  const { client, pieces } = await scriptedEngine({ start })
  await startMeetingRecording(client, { device: true })
  microphone.speak(0.5)
  await flushPromises()
  microphone.speak(0.5)
  await beginStopMeeting()
  // Device pieces are base64 text of 2-byte samples at 16,000 a second, so 48,000 decoded bytes
  // are 1.5 s.
  const sent = pieces().map(({ seq, pcm16 = '' }) => `${seq}: ${atob(pcm16).length / 2 / 16_000} s`)
  expect(sent).toEqual(['1: 1.5 s', '2: 0.5 s'])
})

test('a device catches up after a slow answer, as what has waited goes together', async () => {
  const microphone = scriptedMicrophone(100)
  let answer = () => {}
  const appendAudio = () =>
    new Promise<void>((resolve) => {
      answer = resolve
    })
  const answers = { appendAudio }
  const { client, pieces } = await scriptedEngine(answers)
  await startMeetingRecording(client, { device: true })
  microphone.speak(0.5)
  await flushPromises()
  // Replaced before the first answer is released, so that the later pieces are answered at once.
  // With the old answer the next piece would stay pending, and the stop would wait for it.
  answers.appendAudio = async () => {}
  for (let piece = 0; piece < 50; piece++) microphone.speak(0.5)
  answer()
  await beginStopMeeting()
  // The 50 waiting pieces make 25 s, which goes out as 10, 10 and 5 s instead of 50 calls. The
  // numbering counts the joined pieces, so it runs on without holes.
  expect(pieces().map(({ seq, pcm16 = '' }) => [seq, atob(pcm16).length / 2 / 100])).toEqual([
    [1, 0.5],
    [2, 10],
    [3, 10],
    [4, 5],
  ])
})

test('a device whose microphone goes while the meeting is started says so', async () => {
  const microphone = scriptedMicrophone()
  const start = () => {
    microphone.unplug()
    return { meetingId: 'm' }
  }
  await startMeetingRecording((await scriptedEngine({ start })).client, { device: true })
  expect([bar()?.kind, microphone.open]).toEqual(['lost', 0])
})

// The PC's own page creates the meeting before the microphone fails, so it has to stop and delete
// it. A device meets the refusal first and calls nothing.
test.each([
  ['NotAllowedError', false, '시스템 설정에서', ['start', 'stop', 'delete']],
  ['NotAllowedError', true, '브라우저 주소창', []],
  ['NotFoundError', false, '마이크를 찾을 수 없어요', ['start', 'stop', 'delete']],
])(
  'a microphone that fails with %s (device: %s) leaves no meeting',
  async (refusal, device, text, called) => {
    scriptedMicrophone().refusal = refusal
    const { client, methods } = await scriptedEngine()
    await startMeetingRecording(client, { device })
    expect(recorderStore.state()).toMatchObject({
      phase: 'idle',
      captureError: expect.stringContaining(text),
    })
    expect(methods()).toEqual(called)
  },
)

test('a piece that fails while the stop waits ends the meeting once, as a leftover', async () => {
  const { microphone, methods } = await record({ appendAudio: fail('meeting_disk_write_failed') })
  microphone.speak(0.5)
  microphone.speak(0.25)
  await beginStopMeeting()
  // The remaining 0.25 s is not sent after the failure, and there is one `stop` although both the
  // failure and the person end the meeting. No `process` follows, as a leftover waits for a
  // choice.
  expect(methods()).toEqual(['start', 'appendAudio', 'stop'])
  expect(bar()).toMatchObject({ kind: 'leftover', note: '저장 공간이 부족해 녹음을 멈췄어요' })
})

test('a sleep of the PC during the recording counts as a gap', async () => {
  const { microphone, methods } = await record()
  microphone.speak(0.25)
  // Only `Date` is faked, so promises and timers run on as usual while the clock jumps ten minutes
  // between two sounds.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600_000 })
  onTestFinished(() => void vi.useRealTimers())
  microphone.speak(0.25)
  expect(methods()).toContain('noteCaptureGap')
})

test.each([
  ['stopped', () => ({ meeting: meetingView() }), { phase: 'idle', captureError: null }],
  ['deleted at the PC', fail('meeting_not_found'), { phase: 'idle', captureError: '회의를 찾을 수 없어요' }],
])('a failed stop can be tried again, until the meeting is %s', async (_, second, expected) => {
  // The cast widens the type, so that `second` can take the place of the failing answer later.
  const answers = { stop: fail('연결이 끊겼어요') as () => unknown }
  await record(answers)
  await beginStopMeeting()
  expect(bar()).toEqual({ kind: 'asking', error: '연결이 끊겼어요', closing: false })
  answers.stop = second
  await confirmStopMeeting()
  expect(recorderStore.state()).toMatchObject(expected)
})

test('after a phone call the recording goes on', async () => {
  const { microphone, seconds } = await record()
  microphone.takeCall()
  microphone.speak(1)
  microphone.endCall()
  microphone.speak(0.5)
  await flushPromises()
  // The second spoken during the call is dropped, and unlike after a reconnect no silence fills
  // the pause.
  expect(seconds()).toEqual([0.5])
})

test('the recording stops once at two hours', async () => {
  const microphone = scriptedMicrophone(10)
  const { client, methods } = await scriptedEngine()
  await startMeetingRecording(client)
  // 7199 + 1 reaches the 7200 s of the cap, so the last second is not sent and causes no second
  // `stop`. Ten samples a second keep the two hours small.
  for (const seconds of [7199, 1, 1]) microphone.speak(seconds)
  await flushPromises()
  expect(methods()).toEqual(['start', 'appendAudio', 'appendAudio', 'stop', 'process'])
  expect(bar()).toMatchObject({ kind: 'processing', capped: true })
})

test('when the engine has closed the recording at its cap, queued pieces are skipped and processing starts', async () => {
  const closed = { meetings: [meetingView({ durationSec: 7199.5 })] }
  const answers = { appendAudio: fail('meeting_not_recording'), list: () => ({ meetings: [] as unknown[] }) }
  const { microphone, methods } = await record(answers)
  answers.list = () => closed
  microphone.speak(0.5)
  microphone.speak(0.5)
  await flushPromises()
  // The first refusal makes the page look the meeting up with `list`. The second piece is never
  // tried, and no `stop` is sent for a meeting that the engine has already closed.
  expect(methods()).toEqual(['start', 'appendAudio', 'list', 'process'])
  expect([microphone.open, bar()]).toMatchObject([0, { kind: 'processing', capped: true }])
})

test('a recording that the engine ends with an error waits as a leftover', async () => {
  const { microphone, change, methods } = await record()
  change({ error: 'EIO' })
  expect(bar()).toMatchObject({ kind: 'leftover', note: '녹음 파일을 저장하지 못해 녹음을 멈췄어요' })
  expect([microphone.open, methods()]).toEqual([0, ['start']])
})

test.each([
  [false, 'missing', 'missing', 0],
  [true, 'on', 'lost', 1],
])('the Meet tab, when there is a call: %s', async (inCall, first, afterItsEnd, stopped) => {
  let hear = (_: null) => {}
  let stops = 0
  const onSound = (listener: typeof hear) => {
    // Keeps the recorder's listener, so that the test can report the end of the tab's sound with
    // `null`. The microphone's recording goes on after it.
    hear = listener
    return () => {}
  }
  const tab = { arm: async () => inCall, start: async () => true, stop: () => stops++, onSound }
  await record({}, { ...tab, find: async () => null })
  expect(recorderStore.state().tabAudio).toBe(first)
  hear(null)
  expect(recorderStore.state()).toMatchObject({ phase: 'recording', tabAudio: afterItsEnd })
  await beginStopMeeting()
  expect(stops).toBe(stopped)
})

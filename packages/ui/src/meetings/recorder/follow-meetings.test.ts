/*
 * Checks which bar the recorder shows as meetings change. Scripted engines supply events and
 * answers, the following code writes them into the one shared `recorderStore`, and the tests read
 * back the bar derived from it. Several engines can feed that store at once, so some tests depend
 * on which client owns a meeting.
 */
import type { EngineClient, MeetingView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { meetingView, scriptedEngine } from '../../../testing/scripted-meetings'
import { deriveRecordingBar, meetingBusyReason } from './derived'
import { cancelProcessing, deleteRecording, processLeftover } from './processing'
import { recorderStore } from './store'

/**
 * The default client owns no meeting. That matters only for a finished one, since the other bars
 * are derived without asking for the owner.
 */
const bar = (client = {} as EngineClient) => deriveRecordingBar(recorderStore.state(), client)
const listing = (more: Partial<MeetingView>) => ({ list: () => ({ meetings: [meetingView(more)] }) })

// Without audio a found meeting is dropped unless it is still processing, and a finished one is
// dropped in any case.
test.each<[Partial<MeetingView>, string | undefined]>([
  [{ status: 'recording' }, 'leftover'],
  [{ status: 'recorded' }, 'leftover'],
  [{ status: 'recorded', hasAudio: false }, undefined],
  [{ status: 'processing' }, 'processing'],
  [{ status: 'failed' }, 'failed'],
  [{ status: 'failed', hasAudio: false }, undefined],
  [{ status: 'done' }, undefined],
])('a page that opens finds %o as %s', async (meeting, kind) => {
  await scriptedEngine(listing(meeting))
  expect(bar()?.kind).toBe(kind)
})

test('a recording that the engine recovers while the page is open is a leftover', async () => {
  const { change } = await scriptedEngine()
  // The event handler must look for unfinished meetings before it stores the record: once the id
  // is in the records, the meeting would no longer count as newly found.
  change({ status: 'recorded' })
  expect(bar()).toMatchObject({ kind: 'leftover', note: null })
})

test('a meeting that another page finishes is no leftover any more, and opens on the screen of its PC', async () => {
  const { change, client } = await scriptedEngine(listing({ status: 'recording' }))
  for (const status of ['recorded', 'processing', 'done'] as const) change({ status })
  expect([bar(client)?.kind, bar()]).toEqual(['done', null])
  recorderStore.dismiss('m')
  expect(bar(client)).toBeNull()
})

test('the bar turns to an earlier meeting only when nothing is left to say about the latest', async () => {
  const { change, client } = await scriptedEngine()
  const finish = (more: Partial<MeetingView>, status: MeetingView['status']) => {
    for (const next of ['processing', status] as const) change({ ...more, status: next })
  }
  // Each meeting passes through `processing` first, so its id is already known when the last
  // status arrives and it isn't taken for a recording found unfinished.
  finish({ id: 'failed', startedAt: 1 }, 'failed')
  finish({ id: 'done', startedAt: 2 }, 'done')
  finish({ id: 'cancelled', startedAt: 3 }, 'recorded')
  const shown = () => bar(client) && (bar(client) as { meeting: MeetingView }).meeting.id
  expect(shown()).toBe('cancelled')
  await deleteRecording('cancelled', client)
  expect(shown()).toBe('done')
  recorderStore.dismiss('done')
  expect(shown()).toBe('failed')
})

test('the recording of a phone that went away becomes a leftover', async () => {
  const { change } = await scriptedEngine()
  change({ status: 'recording' })
  // The first event has already put the meeting in the records, so `addUnfinished` returns early
  // here; the leftover and its note must come from the store's own update.
  change({ error: 'meeting_device_lost' })
  expect(bar()).toMatchObject({ kind: 'leftover', note: 'PC와 연결이 끊겨 녹음을 멈췄어요' })
})

test('another PC’s meeting does not block this one, and goes with its screen', async () => {
  const here = await scriptedEngine()
  const there = await scriptedEngine(listing({ status: 'processing' }))
  // Both engines share the store, so only ownership keeps the processing meeting of `there` from
  // blocking `here`.
  expect([here, there].map(({ client }) => meetingBusyReason(recorderStore.state(), client))).toEqual([
    null,
    'processing',
  ])
  there.unmount()
  expect(bar()).toBeNull()
})

test('a cancel leaves the meeting with a note, in the engine that holds it', async () => {
  const here = await scriptedEngine()
  const there = await scriptedEngine({
    ...listing({ status: 'processing' }),
    // The explicit `void` keeps the type of `there` from depending on itself. The body runs only
    // after `there` has been assigned.
    cancel: (): void => there.change({}),
  })
  // Passes the client that doesn't hold the meeting, so the cancel has to find the owner by id.
  await cancelProcessing('m', here.client)
  expect(bar()).toMatchObject({ kind: 'leftover', note: '회의록 만들기를 취소했어요' })
})

test.each([
  [undefined, { kind: 'failed', reason: 'meeting_models_missing' }],
  [
    'meeting_recording_at_pc',
    { kind: 'leftover', note: 'PC에서 녹음하고 있는 회의예요 — PC에서 멈춰 주세요' },
  ],
])('minutes of a leftover that still records stop it first (refused: %s)', async (refusal, expected) => {
  const { client } = await scriptedEngine({
    ...listing({ status: 'recording' }),
    stop: () => (refusal ? Promise.reject(new Error(refusal)) : { meeting: meetingView() }),
    process: () => Promise.reject(new Error('meeting_models_missing')),
  })
  // With the stop accepted, the refused processing is what shows, which requires the leftover mark
  // to be gone. With the stop refused, the meeting stays a leftover.
  await processLeftover('m', client)
  await expect.poll(bar).toMatchObject(expected)
})

test('a recording that could not be deleted stays, with the reason', async () => {
  const { client } = await scriptedEngine({
    ...listing({ status: 'recorded' }),
    delete: () => Promise.reject(new Error('EBUSY: resource busy or locked')),
  })
  await deleteRecording('m', client)
  // The system's message contains no Korean, so `messageOr` swaps it for the general text.
  expect(bar()).toMatchObject({ kind: 'leftover', note: expect.stringContaining('지우지 못했어요') })
})

test('a leftover that still records is stopped before it is deleted, and stays when it cannot be', async () => {
  let refused = true
  const { client, methods } = await scriptedEngine({
    ...listing({ status: 'recording' }),
    stop: () => (refused ? Promise.reject(new Error('meeting_recording_at_pc')) : { meeting: meetingView() }),
  })
  await deleteRecording('m', client)
  expect(bar()).toMatchObject({ kind: 'leftover', note: expect.stringContaining('PC에서 멈춰 주세요') })
  refused = false
  await deleteRecording('m', client)
  // The first attempt ends at the refused stop and sends no delete; the second sends both.
  expect([bar(), methods()]).toEqual([null, ['stop', 'stop', 'delete']])
})

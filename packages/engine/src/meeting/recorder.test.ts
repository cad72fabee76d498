/*
 * Runs the recorder on a real store in a temporary folder, with a fake clock and a limit of 2 s of
 * audio. The tests cover the ways a recording ends: at the limit, by a stop, or because its device
 * fell silent.
 */
import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { meetingRecord } from '../../testing/meeting-record'
import { tempDb, tempFolder } from '../../testing/temp-db'
import { createMeetingStore } from './meeting-store'
import { createMeetingRecorder } from './recorder'

const setUp = () => {
  const store = createMeetingStore({ db: tempDb(), rootDir: tempFolder() })
  const clock = new FakeClock()
  const emitted: string[] = []
  const recorder = createMeetingRecorder({
    store,
    clock,
    models: meetingRecord().models,
    emitRecord: ({ status }) => emitted.push(status),
    log: () => {},
    maxAudioSec: 2,
  })
  return { store, clock, recorder, emitted }
}

test('a recording ends at the limit, and can still be given its number of speakers', () => {
  const { recorder, clock } = setUp()
  const { id } = recorder.start({ source: 'mic' }, true)
  // Each chunk lasts 1.5 s (72,000 / 48,000). The second is cut to the 0.5 s left, which ends the
  // recording and clears the silence alarm, so a third is refused.
  const append = () => recorder.append(id, new Float32Array(72_000), 48_000, null, false)
  recorder.noteCaptureGap(id, true)
  expect([append(), append(), clock.waiting]).toEqual([true, true, 0])
  expect(append).toThrow('meeting_not_recording')
  expect(recorder.stop(id, 3, false)).toMatchObject({
    status: 'recorded',
    durationSec: 2,
    captureGaps: 1,
    numClustersHint: 3,
  })
})

test('a stop recovers a recording that nobody writes, and leaves a done meeting alone', () => {
  const { store, recorder, emitted } = setUp()
  const done = store.save(meetingRecord())
  // Neither changed nor emitted, although a number of speakers is given.
  expect(recorder.stop(done.id, 3, false)).toEqual(done)
  store.save(meetingRecord({ id: 'left', status: 'recording' }))
  expect(recorder.stop('left', null, false)).toMatchObject({ status: 'recorded', durationSec: 0 })
  expect(emitted).toEqual(['recorded'])
})

test('a device that was lost in a sleep of the PC soon makes room for the next recording', async () => {
  const { store, recorder, clock } = setUp()
  const { id } = recorder.start({ source: 'mic' }, true)
  // As long as the silence limit, so one more minute awake is enough to end the recording.
  clock.sleep(6 * 60_000)
  await clock.advance(60_000)
  expect(store.get(id)).toMatchObject({ status: 'recorded', error: 'meeting_device_lost' })
})

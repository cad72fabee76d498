/*
 * Records a meeting from a phone through the relay, switches to a second link halfway, and then
 * checks that the phone cannot stop a recording started at the PC.
 */
import { audioOf, meetingFolder } from '@pelmoria/engine/testing/meeting-fixture'
import { createPhone } from '@pelmoria/stand-ins/phone'
import { expect, test } from 'vitest'
import { remotePc } from '../../../test/support/remote-pc'
import { testCloud } from '../../../test/support/test-cloud'

// The time limit is long, since pairing waits for the next poll of the inbox.
test("a phone records over the relay, also across a new link, but cannot touch the PC's recording", {
  timeout: 40_000,
}, async () => {
  const cloud = await testCloud()
  const phone = createPhone(cloud)
  const { call, goOnline, pair } = remotePc(cloud, { dataDir: meetingFolder() })
  await goOnline()
  const paired = await pair(phone)
  const first = await phone.connect(paired)
  const { meetingId: id } = await first.call<{ meetingId: string }>('meeting.start', { source: 'mic' })
  // One second of sound: 16,000 samples of 2 bytes each make 32,000 bytes.
  const oneSecond = { id, pcm16: Buffer.alloc(32_000).toString('base64'), sampleRate: 16_000 }
  await first.call('meeting.appendAudio', { ...oneSecond, seq: 1 })

  const second = await phone.connect(paired)
  // The second link sends part 1 again, as a phone does that missed the answer. It must count
  // once, which gives 2 seconds and not 3.
  for (const seq of [1, 2]) await second.call('meeting.appendAudio', { ...oneSecond, seq })
  expect(await second.call('meeting.stop', { id })).toMatchObject({
    meeting: { status: 'recorded', durationSec: 2 },
  })

  const { meetingId: atPc } = await call('meeting.start', { source: 'mic' })
  await expect(second.call('meeting.stop', { id: atPc, device: false })).rejects.toThrow(
    'meeting_recording_at_pc',
  )
  // The PC's recording still accepts sound, so the refused stop has not ended it.
  await call('meeting.appendAudio', { id: atPc, ...audioOf(new Float32Array(160)) })
})

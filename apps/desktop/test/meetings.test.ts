// The meeting screen and its bar, with an engine that the test plays.
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { meetingView } from './support/meeting-page'

const app = new ApplicationPage()

/** A microphone that hears nothing. */
const MICROPHONE = `{
  navigator.mediaDevices.getUserMedia = async () => new AudioContext().createMediaStreamDestination().stream
  AudioWorklet.prototype.addModule = async () => {}
  globalThis.AudioWorkletNode = class extends GainNode {
    port = new MessageChannel().port1
    constructor(context) {
      super(context)
    }
  }
}`

test('a double click on the button that ends a recording does not cancel its minutes', async () => {
  const change = (status: 'recording' | 'processing') =>
    app.tell({ type: 'meeting.changed', meeting: meetingView('m', { status }) })
  await app.open(
    {
      'meeting.list': () => ({ meetings: [] }),
      'meeting.start': async () => {
        await change('recording')
        return { meetingId: 'm' }
      },
      'meeting.stop': () => ({ meeting: meetingView('m', { status: 'recorded' }) }),
      'meeting.process': async () => {
        await change('processing')
        return { ok: true }
      },
    },
    { script: MICROPHONE },
  )
  await app.button('회의').click()
  await app.button('회의 녹음').click()
  await app.button('멈추기').dblclick({ delay: 30 })
  await app.button('취소').waitFor()
  expect(app.called('meeting.cancel')).toEqual([])
  await app.button('취소').click()
  await expect.poll(() => app.called('meeting.cancel')).toHaveLength(1)
})

// The controls of this page's recording. Each does nothing outside the phase that it is for.
import type { EngineClient } from '@pelmoria/contract'
import { startFailureText } from '../error-texts'
import { CaptureRun, type RecordingOptions } from './capture-run'
import { isCapturing } from './derived'
import { recorderStore as store } from './store'

let run: CaptureRun | undefined

/** Never rejects: an error is stored in `captureError`. */
export const startMeetingRecording = async (client: EngineClient, options: RecordingOptions = {}) => {
  if (store.state().phase !== 'idle') return
  store.patch({
    phase: 'starting',
    captureError: null,
    capped: false,
    capturedSec: 0,
    level: 0,
    tabAudio: null,
  })
  run = new CaptureRun(client, options)
  await run.start().catch((error) => {
    store.patch({ phase: 'idle', level: 0, captureError: startFailureText(error, options.device ?? false) })
  })
}

export const reconnectMeetingCapture = async () => {
  if (store.state().phase === 'lost') await run?.reconnect()
}

/** Stops the meeting. If that fails, `confirmStopMeeting` tries again. */
export const beginStopMeeting = async () => {
  if (isCapturing(store.state())) await run?.stop()
}

/** Retries a stop that failed. The phase is then "asking", with an error. */
export const confirmStopMeeting = async (numSpeakers?: number) => {
  const { phase, captureError } = store.state()
  if (phase === 'asking' && captureError) await run?.confirmStop(numSpeakers)
}

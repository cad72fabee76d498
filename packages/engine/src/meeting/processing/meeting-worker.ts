// The entry of the meeting worker, a thread that runs one job and then ends. It must not import the engine's core,
// which would load the database module.
import { parentPort, workerData } from 'node:worker_threads'
import { readWavPcm16 } from '../wav'
import type { FromWorker, ProcessJob, ToWorker } from './messages'
import { processMeetingAudio } from './pipeline'
import { loadSpeechLibrary } from './speech-library'

const cancellation = new AbortController()
const { signal } = cancellation
let busy = false

const post = (message: FromWorker) => parentPort?.postMessage(message)

const answer = async (job: ProcessJob): Promise<FromWorker> => {
  try {
    const result = await processMeetingAudio({
      job,
      samples: readWavPcm16(job.wavPath),
      library: loadSpeechLibrary(workerData?.sherpaModulePath),
      signal,
      onProgress: (progress) => post({ type: 'progress', ...progress }),
    })
    return { type: 'result', ...result }
  } catch (error) {
    return { type: 'error', error: (error as Error).message }
  }
}

parentPort?.on('message', async (message: ToWorker) => {
  if (message.type === 'cancel') cancellation.abort()
  if (busy) return
  if (message.type === 'process') {
    busy = true
    const outcome = await answer(message)
    post(signal.aborted ? { type: 'cancelled' } : outcome)
  }
  parentPort?.close()
})

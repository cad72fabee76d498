// The entry of the meeting worker: a thread that runs one job and then ends. Started as a process, it runs that
// thread's diarization. It must not import the engine's core, which would load the database module.
import { fileURLToPath } from 'node:url'
import { isMainThread, parentPort, workerData } from 'node:worker_threads'
import { serveDiarization } from './diarization'
import type { FromWorker, ProcessJob, ToWorker } from './messages'
import { processMeetingAudio } from './pipeline'

if (isMainThread) serveDiarization()

const cancellation = new AbortController()
const { signal } = cancellation
let busy = false

const post = (message: FromWorker) => parentPort?.postMessage(message)

const runJob = async (job: ProcessJob): Promise<FromWorker> => {
  try {
    const result = await processMeetingAudio({
      job,
      program: fileURLToPath(import.meta.url),
      sherpaModulePath: workerData?.sherpaModulePath,
      signal,
      onProgress: (progress) => post({ type: 'progress', ...progress }),
    })
    return { type: 'result', ...result }
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException
    return { type: 'error', error: message, code }
  }
}

parentPort?.on('message', async (message: ToWorker) => {
  if (message.type === 'cancel') cancellation.abort()
  if (busy) return
  if (message.type === 'process') {
    busy = true
    const outcome = await runJob(message)
    post(signal.aborted ? { type: 'cancelled' } : outcome)
  }
  parentPort?.close()
})

import path from 'node:path'
import { Worker } from 'node:worker_threads'
import { meetingError } from '../meeting-error'
import type { MeetingWorker } from './messages'

/** The speech library's package for this system. */
export const sherpaModulePath = (nativeModulesDir: string): string =>
  path.join(
    nativeModulesDir,
    `sherpa-onnx-${process.platform === 'win32' ? 'win' : process.platform}-${process.arch}`,
  )

export const startMeetingWorker = (
  workerPath?: string | null,
  nativeModulesDir?: string | null,
): MeetingWorker => {
  if (!workerPath || !nativeModulesDir) throw meetingError('meeting_worker_missing')
  const worker = new Worker(workerPath, {
    workerData: { sherpaModulePath: sherpaModulePath(nativeModulesDir) },
  })
  return Object.assign(worker, { detach: () => detach(worker) })
}

/**
 * A diarisation cannot be interrupted and takes minutes. Terminating its thread, as the exit of Node.js does, waits for
 * it or aborts the process with a crash report. So if it still runs when all else is done, the process ends by a signal.
 */
const detach = (worker: Worker): void => {
  const endNow = () => process.kill(process.pid, 'SIGKILL')
  process.once('exit', endNow)
  worker.once('exit', () => process.off('exit', endNow))
  worker.unref()
}

/*
 * Starts the worker thread for meetings and hands it, as worker data, the path of the speech
 * library for this platform and processor, such as sherpa-onnx-win-x64.
 */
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
  // An empty path counts as missing too.
  if (!workerPath || !nativeModulesDir) throw meetingError('meeting_worker_missing')
  return new Worker(workerPath, { workerData: { sherpaModulePath: sherpaModulePath(nativeModulesDir) } })
}

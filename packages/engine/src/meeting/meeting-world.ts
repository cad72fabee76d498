import type { StepRun } from '../python-env'
import type { LiveWorker } from './live/live-worker'
import type { MeetingWorker } from './processing/messages'

/** What the app provides to the meeting module, and what tests may replace. */
export interface MeetingWorld {
  /** These two replace the folders "meetings" and "speech-models" in the data folder. */
  meetingsDir?: string
  modelsDir?: string
  /** The script of the thread that processes a recording, and the folder with the speech library's native package. */
  meetingWorkerPath?: string
  nativeModulesDir?: string
  /** The Python script that turns speech into text. */
  meetingSttScript?: string
  /** Asks the system for access to the microphone. Missing where the system does not need to be asked. */
  requestMicrophoneAccess?(): Promise<boolean>
  modelFetch?: typeof fetch
  meetingWorker?(): MeetingWorker
  meetingLiveWorker?(): LiveWorker
  meetingThreads?: number
  sttInstallRun?: StepRun
}

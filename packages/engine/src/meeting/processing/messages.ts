// What the engine and the meeting worker post to each other.
import type { DiarSegment, MeetingStage, SpeakerCluster, SpeakerRun } from '@pelmoria/contract'
import type { WhisperOptions } from '../stt/whisper-process'

export const CANCELLED = 'meeting_process_cancelled'

export interface ProcessJob {
  meetingId: string
  wavPath: string
  /** The number of threads for the two speaker models. */
  threads: number
  /** The number of speakers, when the person gave it. */
  numClusters?: number
  /** Paths of the model files. */
  models: { segmentation: string; embedding: string }
  stt: WhisperOptions
}

export interface StageProgress {
  stage: MeetingStage
  done: number
  total: number
}

export interface ProcessResult {
  segments: DiarSegment[]
  runs: SpeakerRun[]
  clusters: SpeakerCluster[]
  diarMs: number
  sttMs: number
}

export type ToWorker = ({ type: 'process' } & ProcessJob) | { type: 'cancel' }

export type FromWorker =
  | ({ type: 'progress' } & StageProgress)
  | ({ type: 'result' } & ProcessResult)
  | { type: 'cancelled' }
  | { type: 'error'; error: string; code?: string }

/** The part of a worker thread that the processor uses. */
export interface MeetingWorker {
  postMessage(message: ToWorker): void
  on(event: 'message', listener: (message: FromWorker) => void): unknown
  on(event: 'error', listener: (error: Error) => void): unknown
  on(event: 'exit', listener: (code: number) => void): unknown
}

import type { DiarSegment, LabelledCluster, SpeakerRun } from './speakers'

export type MeetingStatus = 'recording' | 'recorded' | 'processing' | 'done' | 'failed'
export type MeetingSource = 'mic' | 'import'

export interface MeetingModelIds {
  segmentation: string
  embedding: string
  stt: string
}

export interface MeetingNote {
  id: string
  /** Seconds since the start of the recording. */
  at: number
  text: string
  createdAt: number
}

export interface MeetingStartArgs {
  source: MeetingSource
  fileName?: string
  projectId?: string | null
  /** When the meeting began, for an imported recording. */
  startedAt?: number
}

/** Everything that is stored about a meeting, except the audio, the live transcript and the questions to the AI. */
export interface MeetingRecord {
  id: string
  source: MeetingSource
  importedFileName?: string
  projectId?: string
  status: MeetingStatus
  startedAt: number
  durationSec: number
  captureGaps: number
  /** The import was interrupted, so only the beginning of the file is here. */
  isCut?: true
  models: MeetingModelIds
  segments: DiarSegment[]
  /** In time order. */
  runs: SpeakerRun[]
  clusters: LabelledCluster[]
  /** The number of speakers that the person gave. */
  numClustersHint?: number
  notes?: MeetingNote[]
  minutesPath: string | null
  /** Hash of the text last written to the minutes' file. If it still matches, the person has not edited the file. */
  minutesDigest?: string
  /** The notes and speakers as the minutes' file still has them, because later changes could not be written there. */
  inMinutes?: { notes: MeetingNote[]; clusters: LabelledCluster[] }
  log: { diarMs: number; sttMs: number; threads: number }
  /**
   * The last failure: a `MeetingErrorCode`, possibly with a colon and details, or an error message of the operating
   * system.
   */
  error?: string
}

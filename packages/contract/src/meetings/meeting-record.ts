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
  /** Seconds into the recording. */
  at: number
  text: string
  createdAt: number
}

export interface MeetingStartArgs {
  source: MeetingSource
  fileName?: string
  projectId?: string | null
  /** When the meeting began, for a recording that was made earlier. */
  startedAt?: number
}

/** Everything that is stored of a meeting but its audio and its live transcript. */
export interface MeetingRecord {
  id: string
  source: MeetingSource
  importedFileName?: string
  projectId?: string
  status: MeetingStatus
  startedAt: number
  durationSec: number
  captureGaps: number
  /** The import of its file was cut off, so that only the beginning is there. */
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
  /** Of the text that was last written to that file. While the file holds it, the person has not edited the minutes. */
  minutesDigest?: string
  /** What the file of the minutes was made from, while later changes could not be written into it. */
  inMinutes?: { notes: MeetingNote[]; clusters: LabelledCluster[] }
  log: { diarMs: number; sttMs: number; threads: number }
  /** The last failure: a `MeetingErrorCode`, possibly with details behind a colon, or a system's own message. */
  error?: string
}

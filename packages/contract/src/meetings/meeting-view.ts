import type { MeetingSource, MeetingStatus } from './meeting-record'

export interface MeetingSpeakerView {
  n: number
  name: string
  /** Matched automatically and not confirmed yet. */
  auto: boolean
  profileId: string | null
  seconds: number
}

/** Something that was said around a note. */
export interface NoteContextLine {
  speaker: string
  start: number
  text: string
}

export interface MeetingNoteView {
  id: string
  at: number
  text: string
  /** Empty until the meeting is done. */
  context: NoteContextLine[]
}

export interface MeetingView {
  id: string
  title: string
  status: MeetingStatus
  source: MeetingSource
  fileName: string | null
  startedAt: number
  durationSec: number
  captureGaps: number
  isCut?: true
  minutesPath: string | null
  speakers: MeetingSpeakerView[]
  error: string | null
  hasAudio: boolean
  notes: MeetingNoteView[]
  projectId: string | null
}

export type MeetingStage = 'diarize' | 'stt' | 'embed'

export interface MeetingProgress {
  meetingId: string
  stage: MeetingStage
  done: number
  total: number
  etaSec: number
}

/** A speech model, or the speech-to-text environment. */
export interface MeetingModelView {
  id: string
  bytes: number
  state: 'ready' | 'missing' | 'downloading'
  /** Whole percent of a running download. */
  pct: number | null
  /** Why the last download failed. */
  error?: string
}

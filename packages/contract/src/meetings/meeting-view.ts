import type { MeetingSource, MeetingStatus } from './meeting-record'

export interface MeetingSpeakerView {
  n: number
  name: string
  /** The voice was matched automatically, and the person has not confirmed it. */
  auto: boolean
  profileId: string | null
  seconds: number
}

/** A line of the transcript near a note. */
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
  /** Progress of a running download in percent. */
  pct: number | null
  /** Why the last download failed. */
  error?: string
}

import type { MediaChunk } from '../image'
import type { SubtitleCue } from './add-subtitles'
import type { TimelineCheck, TimelineSources } from './check/check-result'

/** An export of a timeline to a video file. */
export interface ExportView {
  id: string
  /** The timeline's name. */
  name: string
  state: 'running' | 'done' | 'failed' | 'cancelled'
  /** 0 to 1. */
  progress: number
  error?: string
  /** Paths of the video and its subtitles, relative to the conversation's folder. */
  file?: string
  srt?: string
  /** The video's absolute path, for the file manager. */
  path?: string
  seconds?: number
}

export interface SkippedCue {
  /** The cue's number in the subtitle file. */
  cue: number
  line: number
  why: string
}

interface TimelineParams {
  sessionKey: string
  name: string
}

export interface TimelineMethods {
  /** Validates a timeline, including the media files on this PC. */
  'timeline.check': (
    p: TimelineParams,
  ) => Omit<TimelineCheck, 'timeline'> & { name: string; sources: TimelineSources }
  /** Renders still frames exactly as the export does; `data` is a PNG in base64. */
  'timeline.frames': (p: TimelineParams & { at: number[]; width?: number }) => {
    frames: { at: number; mediaType: string; data: string }[]
  }
  'timeline.export': (p: TimelineParams) => { id: string }
  /** The loudness of an audio or video file, for its waveform. */
  'timeline.peaks': (p: TimelineParams & { media: string }) => {
    peaks: string
    perSecond: number
    seconds: number
  }
  'timeline.readChunk': (p: TimelineParams & { media: string; offset?: number }) => MediaChunk
  /** Without `file`, lists the subtitle files in the conversation's folder. */
  'timeline.srt': (p: {
    sessionKey: string
    file?: string
    fps?: number
  }) => { files: string[] } | { cues: SubtitleCue[]; skipped: SkippedCue[]; skippedCount: number }
}

export interface TimelineEvents {
  'timeline.export': { sessionKey: string; export: ExportView }
}

import type { Timeline } from '../document'

/** A problem, and its path in the document. */
export interface TimelineIssue {
  where: string
  message: string
  track?: string
  clip?: string
  /** The emoji that the film lacks, because no font of this PC has them. */
  emoji?: readonly string[]
}

/** A clip's frames; `end` is exclusive. */
export interface TimelineSpan {
  id: string
  track: string
  start: number
  end: number
}

export interface TimelineCheck {
  errors: TimelineIssue[]
  /** Warnings never make a document invalid. */
  warnings: TimelineIssue[]
  /** The document itself if it has no errors. */
  timeline: Timeline | null
  spans: TimelineSpan[]
  frames: number
  seconds: number
}

/** What is known about a media file; `kind` is null when the file is missing or unreadable. */
export interface TimelineSource {
  kind: 'video' | 'audio' | 'image' | null
  seconds: number | null
  /** Why `kind` is null. */
  why?: string
  audio?: boolean
  /** Relative to the conversation's folder. */
  file?: string
  /** The file's modification time in ms, since another file may replace it under the same name. */
  updatedAt?: number
}

export type TimelineSources = Record<string, TimelineSource>

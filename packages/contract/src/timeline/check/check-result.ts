import type { Timeline } from '../document'

/** One problem, with its path in the document. */
export interface TimelineIssue {
  where: string
  message: string
  track?: string
  clip?: string
}

/** The frames of one clip; `end` is exclusive. */
export interface TimelineSpan {
  id: string
  track: string
  start: number
  end: number
}

export interface TimelineCheck {
  errors: TimelineIssue[]
  /** They never make a document invalid. */
  warnings: TimelineIssue[]
  /** The checked document itself, when it has no error. */
  timeline: Timeline | null
  spans: TimelineSpan[]
  frames: number
  seconds: number
}

/** What was found for a medium; `kind` is null when it is missing or cannot be read. */
export interface TimelineSource {
  kind: 'video' | 'audio' | 'image' | null
  seconds: number | null
  /** The reason when `kind` is null. */
  why?: string
  audio?: boolean
  /** Relative to the conversation's folder. */
  file?: string
  /** When the file was last written, in ms: another one may take its place under the same name. */
  updatedAt?: number
}

export type TimelineSources = Record<string, TimelineSource>

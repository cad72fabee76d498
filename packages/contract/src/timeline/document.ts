// The edit list of a video: a JSON work file that the agent and the person both write. All times are seconds.
import { workText } from '../work-files/work-file'

export const TIMELINE_EXPORT_DIR = '.pelmoria/timelines/exports'

/** Version 2 added transitions, keys, subtitle tracks and export settings. */
export const TIMELINE_VERSIONS = [1, 2] as const
export const TIMELINE_FPS = [23.976, 24, 25, 29.97, 30, 50, 59.94, 60] as const
export const TIMELINE_MAX_SECONDS = 14_400
export const TIMELINE_MAX_TRACKS = 16
export const TIMELINE_MAX_TEXT_CLIPS = 2000
export const TIMELINE_TRANSITION_MAX = 10
export const TIMELINE_MAX_KEYS = 32
export const TIMELINE_MAX_WIDTH = 7680
export const TIMELINE_MAX_HEIGHT = 4320
export const TIMELINE_QUALITIES = ['draft', 'standard', 'high'] as const
export type TimelineQuality = (typeof TIMELINE_QUALITIES)[number]

/** What keys can animate. */
export const KEY_PROPS = ['x', 'y', 'scale', 'opacity'] as const
export type KeyProp = (typeof KEY_PROPS)[number]

/** Names of media, tracks and clips. */
export const TIMELINE_ID = /^[A-Za-z0-9_-]{1,40}$/

/** A result of a generation graph's node, or a file of the conversation's folder. */
export type TimelineMedia = { graph: string; node: string } | { file: string }

export interface TimelineTransition {
  /** A dissolve blends over the clip that ends where this one begins. */
  kind: 'dissolve' | 'fade'
  seconds: number
}

/** `t` counts from the clip's start. */
export type TimelineKey = { t: number } & { [Prop in KeyProp]?: number }

interface PlacedClip {
  id: string
  at: number
}

/** A stretch of a medium. */
export interface MediaClip extends PlacedClip {
  media: string
  in: number
  out: number
  volume?: number
}

export interface VideoClip extends MediaClip {
  /** The picture's centre, in shares of the frame. */
  x?: number
  y?: number
  /** The picture's width as a share of the frame's; absent, it fits inside. */
  scale?: number
  opacity?: number
  transitionIn?: TimelineTransition
  transitionOut?: TimelineTransition
  keys?: TimelineKey[]
}

export interface AudioClip extends MediaClip {
  fadeIn?: number
  fadeOut?: number
  transitionIn?: TimelineTransition
}

export interface TextClip extends PlacedClip {
  text: string
  duration: number
  /** The anchor of the text block, in shares of the frame. */
  x?: number
  y?: number
  /** Letter height as a share of the frame's height. */
  size?: number
  color?: string
  bold?: boolean
  font?: 'sans' | 'serif'
  align?: 'left' | 'center' | 'right'
  max_width?: number
  outline?: string
  box?: string
  transitionIn?: TimelineTransition
  transitionOut?: TimelineTransition
  keys?: TimelineKey[]
}

export type TimelineClip = VideoClip | AudioClip | TextClip

export interface VideoTrack {
  id: string
  kind: 'video'
  clips: VideoClip[]
}

export interface AudioTrack {
  id: string
  kind: 'audio'
  clips: AudioClip[]
}

export interface TextTrack {
  id: string
  kind: 'text'
  clips: TextClip[]
  /** Its texts also go into the subtitle file of an export. */
  subtitles?: boolean
}

export type TimelineTrack = VideoTrack | AudioTrack | TextTrack
export type TrackKind = TimelineTrack['kind']

export interface TimelineMarker {
  at: number
  note?: string
}

export interface Timeline {
  version: (typeof TIMELINE_VERSIONS)[number]
  fps: number
  width: number
  height: number
  media: Record<string, TimelineMedia>
  /** Later tracks lie over earlier ones; the sound of all is mixed. */
  tracks: TimelineTrack[]
  markers?: TimelineMarker[]
  export?: { quality?: TimelineQuality }
}

/** The one text form in which timelines are saved. */
export const serializeTimeline = (timeline: Timeline): string => workText(timeline)

// The edit list of a video: a JSON file that both the agent and the person edit. All times are in seconds.
import { workText } from '../work-files/work-file'

export const TIMELINE_EXPORT_DIR = '.pelmoria/timelines/exports'

/** Version 2 added transitions, animation keys, subtitle tracks and export settings. */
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

/** Properties that keyframes can animate. */
export const KEY_PROPS = ['x', 'y', 'scale', 'opacity'] as const
export type KeyProp = (typeof KEY_PROPS)[number]

/** The format of media, track and clip names. */
export const TIMELINE_ID = /^[A-Za-z0-9_-]{1,40}$/

/** A result of a node in a generation graph, or a file in the conversation's folder. */
export type TimelineMedia = { graph: string; node: string } | { file: string }

export interface TimelineTransition {
  /** "dissolve" blends with the previous clip, which must end where this one begins. */
  kind: 'dissolve' | 'fade'
  seconds: number
}

/** `t` is in seconds from the clip's start. */
export type TimelineKey = { t: number } & { [Prop in KeyProp]?: number }

interface PlacedClip {
  id: string
  at: number
}

/** A part of a media file. */
export interface MediaClip extends PlacedClip {
  media: string
  in: number
  out: number
  volume?: number
}

export interface VideoClip extends MediaClip {
  /** The picture's centre, as fractions of the frame. It may lie outside. */
  x?: number
  y?: number
  /** The picture's width as a fraction of the frame's width. Missing: it fits inside the frame. */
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
  /** The anchor of the text block, as fractions of the frame. */
  x?: number
  y?: number
  /** Letter height as a fraction of the frame's height. */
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
  /** An export also writes this track's texts to the subtitle file. */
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
  /** Later tracks are drawn above earlier ones; the audio of all tracks is mixed. */
  tracks: TimelineTrack[]
  markers?: TimelineMarker[]
  export?: { quality?: TimelineQuality }
}

/** Timelines are always saved in this format. */
export const serializeTimeline = (timeline: Timeline): string => workText(timeline)

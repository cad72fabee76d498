import { KEY_PROPS, type TrackKind } from '../document'

/** The allowed keys of each object in a timeline, in the order in which messages list them. */
export const KEYS = {
  timeline: ['version', 'fps', 'width', 'height', 'media', 'tracks', 'markers', 'export'],
  track: ['id', 'kind', 'clips', 'subtitles'],
  video: [
    'id',
    'media',
    'at',
    'in',
    'out',
    'x',
    'y',
    'scale',
    'opacity',
    'volume',
    'transitionIn',
    'transitionOut',
    'keys',
  ],
  audio: ['id', 'media', 'at', 'in', 'out', 'volume', 'fadeIn', 'fadeOut', 'transitionIn'],
  text: [
    'id',
    'text',
    'at',
    'duration',
    'x',
    'y',
    'size',
    'color',
    'bold',
    'font',
    'align',
    'max_width',
    'outline',
    'box',
    'transitionIn',
    'transitionOut',
    'keys',
  ],
  transition: ['kind', 'seconds'],
  key: ['t', ...KEY_PROPS],
  marker: ['at', 'note'],
  export: ['quality'],
} as const

/** Keys that exist only since version 2. */
export const V2_KEYS = {
  timeline: ['export'],
  track: ['subtitles'],
  video: ['transitionIn', 'transitionOut', 'keys'],
  audio: ['transitionIn'],
  text: ['transitionIn', 'transitionOut', 'keys'],
} as const

/** The allowed transitions at the start and end of a clip. */
export const TRANSITIONS: Record<TrackKind, { transitionIn: string[]; transitionOut: string[] }> = {
  video: { transitionIn: ['dissolve', 'fade'], transitionOut: ['fade'] },
  audio: { transitionIn: ['dissolve'], transitionOut: [] },
  text: { transitionIn: ['fade'], transitionOut: ['fade'] },
}

type Ranges = Record<(typeof KEY_PROPS)[number], readonly [number, number]>

export const KEY_RANGE: Record<'video' | 'text', Ranges> = {
  video: { x: [-1, 2], y: [-1, 2], scale: [0.01, 4], opacity: [0, 1] },
  text: { x: [-1, 2], y: [-1, 2], scale: [0.1, 4], opacity: [0, 1] },
}

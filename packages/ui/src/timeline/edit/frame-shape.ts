import {
  type EditResult,
  type Size,
  TIMELINE_MAX_HEIGHT,
  TIMELINE_MAX_WIDTH,
  type Timeline,
  type TimelineQuality,
} from '@pelmoria/contract'
import { refused } from './clips'
import { EDIT_COPY } from './texts'

export const ASPECTS = ['16:9', '9:16', '1:1'] as const
type Aspect = (typeof ASPECTS)[number]

/** The frame size for an aspect ratio, with the same shorter side. Null if it would be too large. */
export const aspectSize = ({ width, height }: Timeline, aspect: Aspect): Size | null => {
  const short = Math.min(width, height)
  const long = 2 * Math.round((short * 16) / 9 / 2)
  const size = {
    '16:9': { width: long, height: short },
    '9:16': { width: short, height: long },
    '1:1': { width: short, height: short },
  }[aspect]
  return size.width > TIMELINE_MAX_WIDTH || size.height > TIMELINE_MAX_HEIGHT ? null : size
}

export const aspectOf = (timeline: Timeline): Aspect | undefined =>
  ASPECTS.find((aspect) => {
    const size = aspectSize(timeline, aspect)
    return size?.width === timeline.width && size.height === timeline.height
  })

export const setAspect = (timeline: Timeline, aspect: Aspect): EditResult => {
  const size = aspectSize(timeline, aspect)
  return size ? { ok: true, timeline: { ...timeline, ...size } } : refused(EDIT_COPY.tooBig)
}

/** The `export` key exists only since version 2 of the file format. */
export const setQuality = (timeline: Timeline, quality: TimelineQuality): EditResult => ({
  ok: true,
  timeline: { ...timeline, version: 2, export: { ...timeline.export, quality } },
})

import {
  type EditResult,
  frameOf,
  roundSeconds,
  secondsOf,
  snapSeconds,
  type Timeline,
  type TimelineClip,
} from '@pelmoria/contract'
import {
  clipById,
  endOf,
  fits,
  isText,
  lengthOf,
  loosened,
  refused,
  startOf,
  withClip,
  withClips,
  without,
} from './clips'
import { keysOf, sliceKeys, withKeys } from './keys'
import { EDIT_COPY } from './texts'

const timeOf = (frame: number, fps: number): number => roundSeconds(secondsOf(frame, fps))

/** Moves a clip to a time on a track. Removes dissolves that no longer join two clips. */
export const moveClip = (timeline: Timeline, id: string, to: string, at: number): EditResult => {
  const { fps } = timeline
  const found = clipById(timeline, id)
  const target = timeline.tracks.find((track) => track.id === to)
  if (!found || !target) return refused(EDIT_COPY.none)
  if (target.kind !== found.track.kind) return refused(EDIT_COPY.kind)
  const moved = { ...found.clip, at: snapSeconds(at, fps) }
  if (!fits(target, startOf(moved, fps), endOf(moved, fps), id, fps)) return refused(EDIT_COPY.overlap)
  const taken = withClips(timeline, found.track.id, (clips) => clips.filter((clip) => clip !== found.clip))
  return loosened(withClips(taken, to, (clips) => [...clips, moved].sort((a, b) => a.at - b.at)))
}

/** Removes a clip, and the dissolve from it into the next one. */
export const removeClip = (timeline: Timeline, id: string): EditResult => {
  const found = clipById(timeline, id)
  if (!found) return refused(EDIT_COPY.none)
  return loosened(withClips(timeline, found.track.id, (clips) => clips.filter((clip) => clip !== found.clip)))
}

/** Moves one edge of a clip. `sourceSeconds` is the length of its medium, if known. */
export const trimClip = (
  timeline: Timeline,
  id: string,
  side: 'start' | 'end',
  to: number,
  sourceSeconds?: number | null,
): EditResult => {
  const { fps } = timeline
  const found = clipById(timeline, id)
  if (!found) return refused(EDIT_COPY.none)
  const { clip, track } = found
  let start = startOf(clip, fps)
  let end = endOf(clip, fps)
  const edge = Math.max(0, frameOf(to, fps))
  if (side === 'start') {
    start = isText(clip) ? edge : Math.max(edge, start - frameOf(clip.in, fps))
  } else {
    const last = isText(clip) ? Infinity : sourceEnd(clip, start, fps, sourceSeconds)
    if (edge > last && end >= last) return refused(EDIT_COPY.source)
    end = Math.min(edge, last)
  }
  if (end - start < 1) return refused(EDIT_COPY.short)
  if (!fits(track, start, end, id, fps)) return refused(EDIT_COPY.overlap)
  return loosened(withClip(timeline, found, cutTo(clip, start, end, fps)))
}

/** The frame of the timeline at which the clip's media file ends; `Infinity` if its length is unknown. */
const sourceEnd = (
  clip: { in: number },
  start: number,
  fps: number,
  sourceSeconds: number | null | undefined,
): number =>
  Number.isFinite(sourceSeconds)
    ? start + frameOf(Number(sourceSeconds), fps) - frameOf(clip.in, fps)
    : Infinity

/** Changes a clip's edges. Each remaining frame keeps its picture. */
const cutTo = (clip: TimelineClip, start: number, end: number, fps: number): TimelineClip => {
  const earlier = start - startOf(clip, fps)
  const later = end - endOf(clip, fps)
  const keyed = withKeys(clip, sliceKeys(keysOf(clip), earlier, end - startOf(clip, fps), fps))
  const at = earlier === 0 ? clip.at : timeOf(start, fps)
  if (isText(keyed)) return { ...keyed, at, duration: timeOf(end - start, fps) }
  return {
    ...keyed,
    at,
    in: earlier === 0 ? keyed.in : timeOf(frameOf(keyed.in, fps) + earlier, fps),
    out: later === 0 ? keyed.out : timeOf(frameOf(keyed.out, fps) + later, fps),
  }
}

export const splitClip = (timeline: Timeline, id: string, at: number): EditResult => {
  const { fps } = timeline
  const found = clipById(timeline, id)
  if (!found) return refused(EDIT_COPY.none)
  const { clip, track } = found
  const start = startOf(clip, fps)
  const end = start + lengthOf(clip, fps)
  const cut = frameOf(Math.max(0, at), fps)
  if (cut <= start || cut >= end) return refused(EDIT_COPY.outside)
  const left = without(cutTo(clip, start, cut, fps), 'fadeOut', 'transitionOut')
  const right = without(cutTo(clip, cut, end, fps), 'fadeIn', 'transitionIn')
  const halves = [left, { ...right, id: freshId(timeline, clip.id) }]
  return {
    ok: true,
    timeline: withClips(timeline, track.id, (clips) =>
      clips.flatMap((one) => (one === clip ? halves : [one])),
    ),
  }
}

/** An id that neither a track nor a clip has: they must all differ. */
const freshId = ({ tracks }: Timeline, base: string): string => {
  const taken = new Set(tracks.flatMap(({ id, clips }) => [id, ...clips.map((clip) => clip.id)]))
  // An id has at most 40 characters; this leaves room for the number.
  const stem = base.replace(/-\d+$/, '').slice(0, 34)
  let count = 2
  while (taken.has(`${stem}-${count}`)) count += 1
  return `${stem}-${count}`
}

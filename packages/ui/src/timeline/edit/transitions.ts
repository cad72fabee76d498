import {
  type AudioClip,
  checkTimeline,
  type DrawnClip,
  type EditResult,
  frameOf,
  roundSeconds,
  secondsOf,
  TIMELINE_TRANSITION_MAX,
  type Timeline,
  type TimelineClip,
  type TimelineSources,
  type TimelineTransition,
  type TrackKind,
  type VideoClip,
} from '@pelmoria/contract'
import { clipById, type FoundClip, lengthOf, refused, withClip, without } from './clips'
import { EDIT_COPY } from './texts'

export type Side = 'in' | 'out'
type Kind = TimelineTransition['kind']

const TKEY = { in: 'transitionIn', out: 'transitionOut' } as const
const FADE = { in: 'fadeIn', out: 'fadeOut' } as const

/** Gives a clip a ramp of some frames, or takes it away with none. */
type SetFrames = (frames: number) => Timeline

/** The most frames that still make a valid timeline. Whatever fits also fits when it is shorter. */
const room = (make: SetFrames, max: number, sources?: TimelineSources): number => {
  const isValid = (frames: number): boolean => checkTimeline(make(frames), { sources }).errors.length === 0
  if (max < 1 || !isValid(1)) return 0
  let low = 1
  let high = max
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if (isValid(middle)) low = middle
    else high = middle - 1
  }
  return low
}

/** As long as asked for, or as long as there is room. */
const setRamp = (
  make: SetFrames,
  max: number,
  seconds: number,
  fps: number,
  sources?: TimelineSources,
): EditResult => {
  if (seconds <= 0) return { ok: true, timeline: make(0) }
  const most = room(make, max, sources)
  if (most === 0) return refused(EDIT_COPY.noRoom)
  return { ok: true, timeline: make(Math.min(Math.max(1, frameOf(seconds, fps)), most)) }
}

const transitionSetter =
  (timeline: Timeline, found: FoundClip, side: Side, kind: Kind): SetFrames =>
  (frames) => {
    const name = TKEY[side]
    if (frames <= 0) return withClip(timeline, found, without(found.clip, name))
    const transition = { kind, seconds: roundSeconds(secondsOf(frames, timeline.fps)) }
    return { ...withClip(timeline, found, { ...found.clip, [name]: transition }), version: 2 }
  }

const audioFadeSetter =
  (timeline: Timeline, found: FoundClip, side: Side): SetFrames =>
  (frames) => {
    const name = FADE[side]
    const seconds = roundSeconds(secondsOf(frames, timeline.fps))
    return withClip(
      timeline,
      found,
      frames <= 0 ? without(found.clip, name) : { ...found.clip, [name]: seconds },
    )
  }

const longest = (fps: number): number => frameOf(TIMELINE_TRANSITION_MAX, fps)

/** In frames. */
export const transitionRoom = (
  timeline: Timeline,
  id: string,
  side: Side,
  kind: Kind,
  sources?: TimelineSources,
): number => {
  const found = clipById(timeline, id)
  return found ? room(transitionSetter(timeline, found, side, kind), longest(timeline.fps), sources) : 0
}

export const setTransition = (
  timeline: Timeline,
  id: string,
  side: Side,
  kind: Kind,
  seconds: number,
  sources?: TimelineSources,
): EditResult => {
  const found = clipById(timeline, id)
  if (!found) return refused(EDIT_COPY.none)
  const { fps } = timeline
  return setRamp(transitionSetter(timeline, found, side, kind), longest(fps), seconds, fps, sources)
}

/** In seconds. On sound it is the clip's own fade, elsewhere its transition of that kind. */
export const fadeOf = (clip: TimelineClip, side: Side, track: TrackKind, fps: number): number => {
  if (track === 'audio') return (clip as AudioClip)[FADE[side]] ?? 0
  const transition = (clip as VideoClip)[TKEY[side]]
  return transition?.kind === 'fade' ? secondsOf(frameOf(transition.seconds, fps), fps) : 0
}

/** In seconds. */
export const fadeRoom = (timeline: Timeline, id: string, side: Side, sources?: TimelineSources): number => {
  const { fps } = timeline
  const found = clipById(timeline, id)
  if (!found) return 0
  const frames =
    found.track.kind === 'audio'
      ? room(audioFadeSetter(timeline, found, side), lengthOf(found.clip, fps), sources)
      : transitionRoom(timeline, id, side, 'fade', sources)
  return secondsOf(frames, fps)
}

export const setFade = (
  timeline: Timeline,
  id: string,
  side: Side,
  seconds: number,
  sources?: TimelineSources,
): EditResult => {
  const { fps } = timeline
  const found = clipById(timeline, id)
  if (!found) return refused(EDIT_COPY.none)
  if (found.track.kind !== 'audio') return setTransition(timeline, id, side, 'fade', seconds, sources)
  return setRamp(audioFadeSetter(timeline, found, side), lengthOf(found.clip, fps), seconds, fps, sources)
}

const ramp = (done: number, frames: number): number =>
  frames > 0 ? Math.min(1, Math.max(0, done / frames)) : 1

/** How loud a clip is at a frame; the fades are a sound clip's own, in seconds. */
export const soundAt = (drawn: DrawnClip, frame: number, fadeIn = 0, fadeOut = 0, fps = 30): number => {
  const from = drawn.start - drawn.pre
  const to = drawn.end + drawn.post
  if (frame < from || frame >= to) return 0
  return (
    ramp(frame - from, drawn.soundIn) *
    ramp(to - 1 - frame, drawn.soundOut) *
    ramp(frame - drawn.start, frameOf(fadeIn, fps)) *
    ramp(drawn.end - 1 - frame, frameOf(fadeOut, fps))
  )
}

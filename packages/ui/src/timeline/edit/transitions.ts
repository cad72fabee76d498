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
  type TimelineTrack,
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

/** Sets the length of a clip's transition or fade in frames; 0 removes it. */
type SetFrames = (timeline: Timeline, frames: number) => Timeline

/** How to change one transition or fade of a clip. */
interface Ramp {
  set: SetFrames
  /** The maximum length in frames. */
  maxFrames: number
}

/** Only the clips that this transition can affect: each step of the search below runs the whole validator. */
const neighbourhood = (timeline: Timeline, { track, clip }: FoundClip): Timeline => {
  const clips = track.clips.toSorted((a, b) => a.at - b.at) as TimelineClip[]
  const at = clips.indexOf(clip)
  let first = at - 1
  while (clips[first]?.transitionIn?.kind === 'dissolve') first -= 1 // a dissolve needs the clip before it
  const near = clips.slice(Math.max(0, first), at + 2)
  return { ...timeline, tracks: [{ ...track, clips: near } as TimelineTrack] }
}

/** The longest valid length in frames, found by bisection. Every shorter length is valid too. */
const room = (
  timeline: Timeline,
  found: FoundClip,
  { set, maxFrames }: Ramp,
  sources?: TimelineSources,
): number => {
  const near = neighbourhood(timeline, found)
  const isValid = (frames: number): boolean =>
    checkTimeline(set(near, frames), { sources }).errors.length === 0
  if (maxFrames < 1 || !isValid(1)) return 0
  let low = 1
  let high = maxFrames
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if (isValid(middle)) low = middle
    else high = middle - 1
  }
  return low
}

/** Sets the length of a transition or fade, at most the longest valid one. */
const setRamp = (
  timeline: Timeline,
  found: FoundClip,
  ramp: Ramp,
  seconds: number,
  sources?: TimelineSources,
): EditResult => {
  if (seconds <= 0) return { ok: true, timeline: ramp.set(timeline, 0) }
  const most = room(timeline, found, ramp, sources)
  if (most === 0) return refused(EDIT_COPY.noRoom)
  const frames = Math.min(Math.max(1, frameOf(seconds, timeline.fps)), most)
  return { ok: true, timeline: ramp.set(timeline, frames) }
}

const transitionRamp = (found: FoundClip, side: Side, kind: Kind, fps: number): Ramp => ({
  maxFrames: frameOf(TIMELINE_TRANSITION_MAX, fps),
  set(timeline, frames) {
    const name = TKEY[side]
    if (frames <= 0) return withClip(timeline, found, without(found.clip, name))
    const transition = { kind, seconds: roundSeconds(secondsOf(frames, fps)) }
    // Version 1 has no transitions.
    return { ...withClip(timeline, found, { ...found.clip, [name]: transition }), version: 2 }
  },
})

/** For sound the clip's own fade, otherwise a transition of the kind "fade". */
const fadeRamp = (found: FoundClip, side: Side, fps: number): Ramp => {
  if (found.track.kind !== 'audio') return transitionRamp(found, side, 'fade', fps)
  const name = FADE[side]
  return {
    maxFrames: lengthOf(found.clip, fps),
    set: (timeline, frames) =>
      withClip(
        timeline,
        found,
        frames <= 0
          ? without(found.clip, name)
          : { ...found.clip, [name]: roundSeconds(secondsOf(frames, fps)) },
      ),
  }
}

/** The longest valid transition, in frames. */
export const transitionRoom = (
  timeline: Timeline,
  id: string,
  side: Side,
  kind: Kind,
  sources?: TimelineSources,
): number => {
  const found = clipById(timeline, id)
  return found ? room(timeline, found, transitionRamp(found, side, kind, timeline.fps), sources) : 0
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
  return setRamp(timeline, found, transitionRamp(found, side, kind, timeline.fps), seconds, sources)
}

/** The length in seconds of a sound clip's fade, or of another clip's transition of the kind "fade". */
export const fadeOf = (clip: TimelineClip, side: Side, track: TrackKind, fps: number): number => {
  if (track === 'audio') return (clip as AudioClip)[FADE[side]] ?? 0
  const transition = (clip as VideoClip)[TKEY[side]]
  return transition?.kind === 'fade' ? secondsOf(frameOf(transition.seconds, fps), fps) : 0
}

/** The longest valid fade, in seconds. */
export const fadeRoom = (timeline: Timeline, id: string, side: Side, sources?: TimelineSources): number => {
  const { fps } = timeline
  const found = clipById(timeline, id)
  return found ? secondsOf(room(timeline, found, fadeRamp(found, side, fps), sources), fps) : 0
}

export const setFade = (
  timeline: Timeline,
  id: string,
  side: Side,
  seconds: number,
  sources?: TimelineSources,
): EditResult => {
  const found = clipById(timeline, id)
  if (!found) return refused(EDIT_COPY.none)
  return setRamp(timeline, found, fadeRamp(found, side, timeline.fps), seconds, sources)
}

const fadeLevel = (done: number, frames: number): number =>
  frames > 0 ? Math.min(1, Math.max(0, done / frames)) : 1

/** A clip's volume at a frame. The fades are those of a sound clip, in seconds. */
export const soundAt = (drawn: DrawnClip, frame: number, fadeIn = 0, fadeOut = 0, fps = 30): number => {
  const from = drawn.start - drawn.pre
  const to = drawn.end + drawn.post
  if (frame < from || frame >= to) return 0
  return (
    fadeLevel(frame - from, drawn.soundIn) *
    fadeLevel(to - 1 - frame, drawn.soundOut) *
    fadeLevel(frame - drawn.start, frameOf(fadeIn, fps)) *
    fadeLevel(drawn.end - 1 - frame, frameOf(fadeOut, fps))
  )
}

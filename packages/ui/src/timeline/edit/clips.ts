// Finds clips and measures them in frames. Positions are compared as frame numbers, never as seconds.
import {
  type EditResult,
  frameOf,
  type MediaClip,
  secondsOf,
  type TextClip,
  type Timeline,
  type TimelineCheck,
  type TimelineClip,
  type TimelineTrack,
} from '@pelmoria/contract'
import { EDIT_COPY } from './texts'

export interface FoundClip {
  track: TimelineTrack
  clip: TimelineClip
}

export const isText = (clip: TimelineClip): clip is TextClip => 'text' in clip

export const startOf = ({ at }: TimelineClip, fps: number): number => frameOf(at, fps)

export const lengthOf = (clip: TimelineClip, fps: number): number =>
  isText(clip) ? frameOf(clip.duration, fps) : frameOf(clip.out, fps) - frameOf(clip.in, fps)

/** The first frame after the clip. */
export const endOf = (clip: TimelineClip, fps: number): number => startOf(clip, fps) + lengthOf(clip, fps)

export const clipById = ({ tracks }: Timeline, id: string): FoundClip | undefined => {
  for (const track of tracks) {
    const clip = track.clips.find((clip) => clip.id === id)
    if (clip) return { track, clip }
  }
  return undefined
}

/** Keys for rendering tracks or clips: their ids, made unique if a faulty file uses one twice. */
export const distinctKeys = (records: readonly { id: string }[]): string[] => {
  const seen = new Set<string>()
  return records.map(({ id }, at) => {
    const key = seen.has(id) ? `${id} ${at}` : id
    seen.add(id)
    return key
  })
}

/** Whether a range of frames is free on a track, ignoring the clip `self`. */
export const fits = (track: TimelineTrack, start: number, end: number, self: string, fps: number): boolean =>
  end > start &&
  start >= 0 &&
  track.clips.every((clip) => clip.id === self || endOf(clip, fps) <= start || startOf(clip, fps) >= end)

/** Replaces the clips of one track. */
export const withClips = (
  timeline: Timeline,
  trackId: string,
  change: (clips: readonly TimelineClip[]) => TimelineClip[],
): Timeline => ({
  ...timeline,
  // The cast is safe: a change never puts a clip on a track of another kind.
  tracks: timeline.tracks.map((track) =>
    track.id === trackId ? ({ ...track, clips: change(track.clips) } as TimelineTrack) : track,
  ),
})

export const withClip = (timeline: Timeline, { track, clip }: FoundClip, changed: TimelineClip): Timeline =>
  withClips(timeline, track.id, (clips) => clips.map((one) => (one === clip ? changed : one)))

/** Removes fields from a record. */
export const without = <T extends object>(record: T, ...names: string[]): T =>
  Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name))) as T

export const refused = (why: string): { ok: false; why: string } => ({ ok: false, why })

/** Validates an edit's result, and refuses it with the message of the first broken rule. */
export const checked = <Extra>(
  result: EditResult<Extra>,
  check: (timeline: Timeline) => TimelineCheck,
): EditResult<Extra> => {
  const fault = result.ok ? check(result.timeline).errors[0] : undefined
  return fault ? refused(fault.message) : result
}

/** The end of the last clip, in seconds. */
export const totalOf = ({ tracks, fps }: Timeline): number =>
  secondsOf(
    tracks
      .flatMap(({ clips }) => clips as TimelineClip[])
      .reduce((last, clip) => Math.max(last, endOf(clip, fps)), 0),
    fps,
  )

/** The tracks in display order: texts, videos, sound. Of texts and videos, the track that is drawn last comes first. */
export const trackRows = ({ tracks }: Timeline): TimelineTrack[] => {
  const of = (kind: TimelineTrack['kind']) => tracks.filter((track) => track.kind === kind)
  return [...of('text').reverse(), ...of('video').reverse(), ...of('audio')]
}

export const clipsAt = (timeline: Timeline, seconds: number): TimelineClip[] => {
  const { fps } = timeline
  const frame = frameOf(seconds, fps)
  return trackRows(timeline)
    .flatMap(({ clips }) => clips as TimelineClip[])
    .filter((clip) => startOf(clip, fps) <= frame && frame < endOf(clip, fps))
}

/** The video and sound clips that overlap a range of seconds. */
export const mediaClipsIn = ({ tracks, fps }: Timeline, from: number, to: number): MediaClip[] => {
  const [first, last] = [frameOf(from, fps), frameOf(to, fps)]
  return tracks
    .flatMap((track): readonly MediaClip[] => (track.kind === 'text' ? [] : track.clips))
    .filter((clip) => startOf(clip, fps) <= last && endOf(clip, fps) >= first)
}

/** Removes each dissolve whose clip no longer directly follows another one. */
export const loosened = (timeline: Timeline): EditResult => {
  const { fps } = timeline
  let dropped = false
  const tracks = timeline.tracks.map((track): TimelineTrack => {
    if (track.kind === 'text') return track
    const ends = new Set(track.clips.map((clip) => endOf(clip, fps)))
    const keepsTransition = (clip: TimelineClip): boolean =>
      clip.transitionIn?.kind !== 'dissolve' || ends.has(startOf(clip, fps))
    if (track.clips.every(keepsTransition)) return track
    dropped = true
    const clips = track.clips.map((clip) => (keepsTransition(clip) ? clip : without(clip, 'transitionIn')))
    return { ...track, clips } as TimelineTrack
  })
  return dropped
    ? { ok: true, timeline: { ...timeline, tracks }, note: EDIT_COPY.dissolveDropped }
    : { ok: true, timeline }
}

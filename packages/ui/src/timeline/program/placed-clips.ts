import {
  checkTimeline,
  type DrawnClip,
  frameOf,
  type Timeline,
  type TimelineClip,
  type TimelineTrack,
  timelineDrawn,
} from '@pelmoria/contract'
import { distinctKeys, endOf } from '../edit/clips'

interface PlacedClip {
  key: string
  clip: TimelineClip
  /** Undefined for a clip that breaks a rule. */
  drawn?: DrawnClip
  /** The frames in which the clip is visible; `to` is exclusive. */
  from: number
  to: number
}

/** Computes when each clip shows, and caches the result for each unchanged track. */
export class PlacedClips {
  private readonly known = new WeakMap<TimelineTrack, PlacedClip[]>()

  /** The clips that are visible at a frame or start within `ahead` frames, from the back to the front. */
  at(timeline: Timeline, frame: number, ahead: number) {
    return timeline.tracks.flatMap((track, z) =>
      this.clipsOn(track, timeline)
        .filter(({ from, to }) => from <= frame + ahead && frame < to)
        .map((placed) => ({ ...placed, track, z })),
    )
  }

  private clipsOn(track: TimelineTrack, timeline: Timeline): PlacedClip[] {
    const known = this.known.get(track) ?? placedClips(track, timeline)
    this.known.set(track, known)
    return known
  }
}

const placedClips = (track: TimelineTrack, timeline: Timeline): PlacedClip[] => {
  const { fps } = timeline
  // Without the other tracks, since the result is cached for each track.
  const alone = { ...timeline, tracks: [track] }
  const drawn = timelineDrawn(alone, checkTimeline(alone))
  const clips = (track.clips as TimelineClip[]).toSorted((a, b) => a.at - b.at)
  const keys = distinctKeys(clips)
  return clips.map((clip, at) => {
    const key = `${track.id} ${keys[at]}`
    const span = drawn.get(clip.id)
    return span
      ? { key, clip, drawn: span, from: span.start - span.pre, to: span.end + span.post }
      : { key, clip, from: frameOf(clip.at, fps), to: endOf(clip, fps) }
  })
}

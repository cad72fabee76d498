import {
  type AudioClip,
  frameOf,
  type MediaClip,
  roundSeconds,
  secondsOf,
  type Timeline,
  type TimelineSources,
  type TimelineTrack,
} from '@pelmoria/contract'

/**
 * Shortens each clip to its medium, since the graph contains only the requested length of a video. Clips stay next to
 * each other, and sounds end with the film. Returns the same timeline if all fit.
 */
export const fitToSources = (timeline: Timeline, sources: TimelineSources): Timeline => {
  const { fps } = timeline
  const timeOf = (frame: number) => roundSeconds(secondsOf(frame, fps))
  const fitted = <Clip extends MediaClip>(clip: Clip): Clip => {
    const source = Object.hasOwn(sources, clip.media) ? sources[clip.media] : undefined
    const frames = source?.kind === 'image' || !source?.seconds ? Infinity : frameOf(source.seconds, fps)
    return frameOf(clip.out, fps) > frames && frameOf(clip.in, fps) < frames
      ? { ...clip, out: timeOf(frames) }
      : clip
  }
  let end = 0
  const cutAtFilmEnd = (sound: AudioClip): AudioClip[] => {
    const left = end - frameOf(sound.at, fps)
    const out = Math.min(frameOf(sound.out, fps), frameOf(sound.in, fps) + left)
    return left > 0 ? [{ ...sound, out: timeOf(out) }] : []
  }
  // The first track contains the film, so the film's end is known before the sounds are fitted to it.
  const tracks = timeline.tracks.map((track): TimelineTrack => {
    if (track.kind === 'text') return track
    if (track.kind === 'audio') return { ...track, clips: track.clips.map(fitted).flatMap(cutAtFilmEnd) }
    const clips = track.clips.map((clip) => {
      const placed = { ...fitted(clip), at: timeOf(end) }
      end += frameOf(placed.out, fps) - frameOf(placed.in, fps)
      return placed
    })
    return { ...track, clips }
  })
  return JSON.stringify(tracks) === JSON.stringify(timeline.tracks) ? timeline : { ...timeline, tracks }
}

import { type TextClip, TIMELINE_MAX_TRACKS, type Timeline } from './document'
import type { EditResult } from './edit-result'
import { roundSeconds, snapSeconds } from './frames'

const TRACKS_FULL = `트랙은 ${TIMELINE_MAX_TRACKS}개까지예요`

export interface SubtitleCue {
  at: number
  duration: number
  text: string
}

/** The default look: readable over any picture, and near its lower edge. */
const defaultStyle = ({ width, height }: Timeline) => ({
  y: 0.9,
  // Relative to the height. In an upright film the letters are smaller, or the text would need so many lines that the
  // last ones would be cut off.
  size: Math.max(5, Math.round(50 * Math.min(1, width / height))) / 1000,
  outline: '#000000',
})

/** Adds the cues as a new subtitle track above all others. */
export const addSubtitles = (
  timeline: Timeline,
  cues: readonly SubtitleCue[],
): EditResult<{ track: string }> => {
  const { fps, tracks } = timeline
  if (tracks.length >= TIMELINE_MAX_TRACKS) return { ok: false, why: TRACKS_FULL }
  const used = new Set(tracks.flatMap(({ id, clips }) => [id, ...clips.map((clip) => clip.id)]))
  const firstFree = (prefix: string, from: number): number => {
    let count = from
    while (used.has(prefix + count)) count += 1
    return count
  }
  const track = `S${firstFree('S', 1)}`
  used.add(track)
  let count = 0
  const look = defaultStyle(timeline)
  const clips = cues.map((cue): TextClip => {
    count = firstFree('s', count + 1)
    const at = snapSeconds(cue.at, fps)
    const duration = roundSeconds(snapSeconds(cue.at + cue.duration, fps) - at)
    return { id: `s${count}`, text: cue.text, at, duration, ...look }
  })
  const added = { id: track, kind: 'text' as const, subtitles: true, clips }
  return { ok: true, track, timeline: { ...timeline, version: 2, tracks: [...tracks, added] } }
}

import {
  type AudioTrack,
  frameOf,
  roundSeconds,
  secondsOf,
  TIMELINE_ID,
  type Timeline,
  type VideoClip,
} from '@pelmoria/contract'
import type { GraphCut } from './final-cut'

const FPS = 30
const timeOf = (frame: number): number => roundSeconds(secondsOf(frame, FPS))

/**
 * Creates a timeline that refers to the graph's nodes and files. Null if the id of a clip's node cannot be used as a
 * name; a sound with such an id is left out.
 */
export const timelineFromCut = (
  { clips, audio, files = {} }: GraphCut,
  graphName: string,
): Timeline | null => {
  const media: Timeline['media'] = {}
  const addMedium = (node: string): boolean => {
    if (!TIMELINE_ID.test(node)) return false
    const file = Object.hasOwn(files, node) ? files[node] : undefined
    media[node] = file === undefined ? { graph: graphName, node } : { file }
    return true
  }
  if (!clips.every(({ clip }) => addMedium(clip))) return null

  let end = 0
  const video = clips.map(({ clip, ...stretch }, i): VideoClip => {
    const from = frameOf(stretch.start, FPS)
    const to = Math.max(from + 1, frameOf(stretch.end, FPS))
    const at = end // the frame after the last clip, so that rounding causes neither a gap nor an overlap
    end += to - from
    return { id: `c${i + 1}`, media: clip, at: timeOf(at), in: timeOf(from), out: timeOf(to) }
  })
  // Each sound lasts until the end of the film, so each gets its own track.
  const beds = audio.flatMap(({ sound, offset, volume }, i) => {
    const at = frameOf(offset, FPS)
    if (sound === null || at >= end || !addMedium(sound)) return []
    const clip = { id: `a${i + 1}`, media: sound, at: timeOf(at), in: 0, out: timeOf(end - at) }
    return [volume === 1 ? clip : { ...clip, volume }]
  })
  const sounds = beds.map((clip, i): AudioTrack => ({ id: `A${i + 1}`, kind: 'audio', clips: [clip] }))
  return {
    version: 1,
    fps: FPS,
    width: 1920,
    height: 1080,
    media,
    tracks: [{ id: 'V1', kind: 'video', clips: video }, ...sounds],
  }
}

/** A free file name. It must differ from the others even without regard to case, since some file systems ignore it. */
export const newTimelineName = (graphName: string, taken: readonly string[]): string => {
  const stem =
    graphName
      .replace(/[\\/<>:"|?*]|\p{Cc}/gu, '')
      .replace(/^\.+/, '')
      .trim()
      .slice(0, 60) || 'timeline'
  const names = new Set(taken.map((name) => name.toLowerCase()))
  let name = `${stem}.json`
  for (let count = 2; names.has(name.toLowerCase()); count += 1) name = `${stem}-${count}.json`
  return name
}

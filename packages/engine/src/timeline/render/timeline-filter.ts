import {
  type AudioClip,
  type DrawnClip,
  frameOf,
  type MediaClip,
  type TextTrack,
  type Timeline,
  type VideoClip,
} from '@pelmoria/contract'
import type { MediaMap } from '../media/resolve-media'
import { rateOf, secs } from './expressions'
import { FilmGraph, type FilmPart, type RenderGraph } from './film-graph'
import { stillTextsChain, textChain, videoChain } from './picture-chain'
import type { RenderedText } from './render-text'
import { neededParts } from './shown-parts'
import { soundChain } from './sound-chain'

/** Decoding starts this many seconds before the clip, since sound is incomplete right after a jump. */
const SEEK_MARGIN_S = 2

export interface FilterOptions {
  drawn: ReadonlyMap<string, DrawnClip>
  media: MediaMap
  text: RenderedText
  /** The length of the film. */
  frames: number
  /** Whether the graph includes sound. */
  audio: boolean
  /** False to render only the sound. */
  pictures?: boolean
  /** Draws only these frames, in their order. */
  shown?: readonly number[]
  /**
   * Draws only this part, which then starts at time 0. Its clips are still processed from their first frame, since
   * ffmpeg times fades by frame number.
   */
  part?: FilmPart
}

interface Placed<Clip> {
  clip: Clip
  span: DrawnClip
}

/** Lays all clips over a black film, later tracks above earlier ones, and mixes their sound. */
export const timelineFilter = (timeline: Timeline, options: FilterOptions): RenderGraph => {
  const { drawn, media, text, frames, audio, pictures = true, shown, part } = options
  const film = new FilmGraph(timeline, frames, shown, part)
  const overlapsPart = ({ start, end, pre, post }: DrawnClip) =>
    !part || (start - pre < part.to && end + post > part.from)
  const withSpans = <Clip extends { id: string }>(clips: readonly Clip[]): Placed<Clip>[] =>
    clips
      .flatMap((clip) => {
        const span = drawn.get(clip.id)
        return span && overlapsPart(span) ? neededParts(span, shown).map((one) => ({ clip, span: one })) : []
      })
      .sort((a, b) => a.span.start - b.span.start)

  for (const track of timeline.tracks) {
    if (track.kind === 'text') {
      if (pictures) drawTexts(film, timeline, text, track, withSpans(track.clips))
    } else if (track.kind === 'video') {
      for (const one of withSpans(track.clips)) addVideo(film, timeline, media, one, { pictures, audio })
    } else if (audio) {
      for (const one of withSpans(track.clips)) addSound(film, timeline, media, one)
    }
  }
  return film.finish({ pictures, audio })
}

const drawTexts = (
  film: FilmGraph,
  timeline: Timeline,
  { lists, layers }: RenderedText,
  { id }: TextTrack,
  clips: Placed<TextTrack['clips'][number]>[],
): void => {
  const list = lists.get(id)
  if (list)
    film.draw(
      film.addPicture(list, ['-safe', '0', '-f', 'concat'], { kind: 'image' }),
      stillTextsChain(timeline),
    )
  for (const { clip, span } of clips) {
    const layer = layers.get(clip.id)
    if (!layer) continue
    const input = film.addPicture(layer.png, pictureOptions('png_pipe', timeline), {
      kind: 'image',
      ...layer.crop,
    })
    film.draw(input, textChain(clip, span, layer, timeline))
  }
}

const addVideo = (
  film: FilmGraph,
  timeline: Timeline,
  media: MediaMap,
  { clip, span }: Placed<VideoClip>,
  { pictures, audio }: { pictures: boolean; audio: boolean },
): void => {
  const found = media.get(clip.media)
  if (!found?.kind || found.kind === 'audio') return
  const { fps } = timeline
  const { path, kind, format, width, height, decoder } = found
  const first = firstFrame(clip, span, fps)
  const skipped = format ? 0 : framesToSkip(first, fps)
  const seek = skipped > 0 ? ['-noaccurate_seek', '-ss', secs(skipped, fps)] : []
  const options = format
    ? pictureOptions(format, timeline)
    : [...(decoder && pictures ? ['-c:v', decoder] : []), ...seek]
  const isHeard = audio && found.audio && (clip.volume ?? 1) > 0
  if (!pictures && !isHeard) return
  const input = pictures
    ? film.addPicture(path, options, { kind, width, height })
    : film.addInput(path, options)
  if (pictures) film.draw(input, videoChain(clip, span, found, timeline, first - skipped))
  if (isHeard) film.mixIn(input, soundChain(clip, span, fps, first - skipped))
}

const addSound = (
  film: FilmGraph,
  { fps }: Timeline,
  media: MediaMap,
  { clip, span }: Placed<AudioClip>,
): void => {
  const found = media.get(clip.media)
  if (!found?.kind || !found.audio) return
  film.mixIn(film.addInput(found.path), soundChain(clip, span, fps, firstFrame(clip, span, fps)))
}

const pictureOptions = (format: string, { fps }: Timeline): string[] => [
  '-f',
  format,
  '-framerate',
  rateOf(fps),
]

/** The first source frame to draw. A dissolve begins before the clip's own start. */
const firstFrame = (clip: MediaClip, { pre }: DrawnClip, fps: number): number => frameOf(clip.in, fps) - pre

/**
 * How many frames at the start of a recording ffmpeg skips. It decodes from the last key frame before that point, so a
 * picture that is still shown there is included. A multiple of three, since three frames last a whole number of
 * microseconds at every rate.
 */
const framesToSkip = (first: number, fps: number): number =>
  Math.max(0, Math.floor((first - SEEK_MARGIN_S * fps) / 3) * 3)

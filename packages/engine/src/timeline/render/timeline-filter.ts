import type { DrawnClip, Size, Timeline } from '@pelmoria/contract'
import type { MediaMap, UsableMedia } from '../media/resolve-media'
import { rateOf } from './expressions'
import { isShown } from './is-shown'
import { listChain, type PictureChain, textChain, videoChain } from './picture-chain'
import type { RenderedText } from './render-text'
import { silence, soundChain } from './sound-chain'

export interface RenderInput {
  /** Before the input's path. */
  options: string[]
  path: string
  /** Of its pictures; sounds have none. */
  size: Size | null
}

/** What ffmpeg needs to draw a timeline. */
export interface RenderGraph {
  inputs: RenderInput[]
  graph: string
  /** The labels of its results. */
  video: string
  audio?: string
  frame: Size
}

interface FilterOptions {
  drawn: ReadonlyMap<string, DrawnClip>
  media: MediaMap
  text: RenderedText
  /** The length of the film. */
  frames: number
  /** With sound. */
  audio: boolean
  /** Leaves out the clips that none of these frames show. */
  shown?: readonly number[]
}

/** Lays all clips over a black film, later tracks above earlier ones, and mixes their sound. */
export const timelineFilter = (
  timeline: Timeline,
  { drawn, media, text, frames, audio, shown }: FilterOptions,
): RenderGraph => {
  const { width, height, fps, tracks } = timeline
  const frame = { width, height }
  const rate = rateOf(fps)
  const inputs: RenderInput[] = []
  const pieces = [
    `color=c=black:s=${width}x${height}:r=${rate},trim=end_frame=${frames},format=yuv420p,setsar=1[base0]`,
  ]
  let base = 'base0'
  const sounds: string[] = []

  const addInput = (path: string, options: string[], size: Size | null): number =>
    inputs.push({ path, options, size }) - 1
  const addPicture = (path: string, format?: string, size: Size = frame): number =>
    addInput(path, [...(format ? ['-f', format] : []), '-framerate', rate], size)
  const draw = (input: number, { steps, x, y }: PictureChain): void => {
    const next = `base${pieces.length}`
    const overlay = `overlay=x=${x}:y=${y}:eof_action=pass:format=auto`
    pieces.push(`[${input}:v:0]${steps.join()}[v${input}];[${base}][v${input}]${overlay}[${next}]`)
    base = next
  }
  const hear = (input: number, steps: string[]): void => {
    sounds.push(`[${input}:a:0]${steps.join()}`)
  }

  for (const track of tracks) {
    const placed = <Clip extends { id: string }>(clips: readonly Clip[]) =>
      clips
        .flatMap((clip) => {
          const span = drawn.get(clip.id)
          return span && isShown(span, shown) ? [{ clip, span }] : []
        })
        .sort((a, b) => a.span.start - b.span.start)

    if (track.kind === 'text') {
      const list = text.lists.get(track.id)
      if (list) draw(addInput(list, ['-safe', '0', '-f', 'concat'], frame), listChain(timeline))
      for (const { clip, span } of placed(track.clips)) {
        const layer = text.layers.get(clip.id)
        if (layer) draw(addPicture(layer.png, 'png_pipe', layer.crop), textChain(clip, span, layer, timeline))
      }
    } else if (track.kind === 'audio') {
      for (const { clip, span } of audio ? placed(track.clips) : []) {
        const found = media.get(clip.media)
        if (found?.kind && found.audio) hear(addInput(found.path, [], null), soundChain(clip, span, fps))
      }
    } else {
      for (const { clip, span } of placed(track.clips)) {
        const found = media.get(clip.media)
        if (!found?.kind || found.kind === 'audio') continue
        const input =
          found.kind === 'image'
            ? addPicture(found.path, found.format, sizeOf(found, frame))
            : addInput(found.path, [], sizeOf(found, frame))
        draw(input, videoChain(clip, span, found, timeline))
        if (audio && found.audio && (clip.volume ?? 1) > 0) hear(input, soundChain(clip, span, fps))
      }
    }
  }

  // Players of small films would guess other colours.
  const colors = 'setparams=range=tv:colorspace=bt709:color_primaries=bt709:color_trc=bt709'
  pieces.push(`[${base}]format=yuv420p,${colors}[vout]`)
  if (!audio) return { inputs, graph: pieces.join(';'), video: '[vout]', frame }

  const labels = sounds.map((_, i) => `[a${i}]`)
  const mix = sounds.length > 0 ? `amix=inputs=${sounds.length + 1}:duration=first:normalize=0` : 'anull'
  const heard = sounds.map((sound, i) => sound + labels[i])
  pieces.push(...heard, `${silence(frames, fps)}[silence]`, `[silence]${labels.join('')}${mix}[aout]`)
  return { inputs, graph: pieces.join(';'), video: '[vout]', audio: '[aout]', frame }
}

const sizeOf = ({ width, height }: UsableMedia, frame: Size): Size =>
  width && height ? { width, height } : frame

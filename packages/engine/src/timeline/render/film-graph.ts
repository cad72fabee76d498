import type { Timeline } from '@pelmoria/contract'
import { rateOf } from './expressions'
import type { PictureChain } from './picture-chain'
import { silence } from './sound-chain'

export interface RenderInput {
  /** ffmpeg's options before the path. */
  options: readonly string[]
  path: string
  /** The memory that ffmpeg needs for this input, in bytes. */
  memory: number
}

/** The inputs and filters with which ffmpeg draws a timeline. */
export interface RenderGraph {
  inputs: readonly RenderInput[]
  graph: string
  /** The labels of the graph's outputs. */
  video: string
  audio: string
}

/** Bytes of memory for each pixel, measured with ffmpeg 5.1 and one thread for each input. */
const BYTES_PER_PIXEL = { video: 12, image: 4, film: 8 }

interface Picture {
  kind: 'video' | 'image'
  width?: number | null
  height?: number | null
}

/** Names the colour space, since players assume another one for small films. */
const COLORS = 'setparams=range=tv:colorspace=bt709:color_primaries=bt709:color_trc=bt709'

/** The frames from `from` up to, but not including, `to`. */
export interface FilmPart {
  from: number
  to: number
}

/**
 * Builds ffmpeg's filter graph for a film: pictures are drawn over black frames, and sounds are mixed. The film has
 * only the frames `shown` if they are given, and only the range `part`.
 */
export class FilmGraph {
  private readonly inputs: RenderInput[] = []
  private readonly pieces: string[]
  private readonly sounds: string[] = []

  constructor(
    private readonly timeline: Timeline,
    private readonly frames: number,
    shown?: readonly number[],
    private readonly part: FilmPart = { from: 0, to: frames },
  ) {
    const { width, height, fps } = timeline
    const black = `color=c=black:s=${width}x${height}:r=${rateOf(fps)}`
    const { from, to } = part
    const times = shown?.map((frame, i) => `eq(N\\,${i})*${frame}`).join('+') ?? (from > 0 && `N+${from}`)
    const length = `trim=end_frame=${shown?.length ?? to - from}${times ? `,setpts=${times}` : ''}`
    this.pieces = [`${black},${length},format=yuv420p,setsar=1[base0]`]
  }

  /** Adds an input, and returns its number for the filters. */
  addInput(path: string, options: readonly string[] = []): number {
    return this.inputs.push({ path, options, memory: 0 }) - 1
  }

  addPicture(path: string, options: readonly string[], { kind, width, height }: Picture): number {
    const film = this.timeline.width * this.timeline.height
    const own = width && height ? width * height : film
    const memory = own * BYTES_PER_PIXEL[kind] + film * BYTES_PER_PIXEL.film
    return this.inputs.push({ path, options, memory }) - 1
  }

  /** Lays the picture of this input over the film. */
  draw(input: number, { steps, x, y }: PictureChain): void {
    const next = this.pieces.length
    const overlay = `overlay=x=${x}:y=${y}:eof_action=pass:format=auto`
    this.pieces.push(
      `[${input}:v:0]${steps.join()}[v${input}];[base${next - 1}][v${input}]${overlay}[base${next}]`,
    )
  }

  /** Mixes the sound of this input into the film's. */
  mixIn(input: number, steps: readonly string[]): void {
    this.sounds.push(`[${input}:a:0]${steps.join()}[a${this.sounds.length}]`)
  }

  /** ffmpeg refuses unused outputs, so the graph contains only the requested ones. */
  finish({ pictures, audio }: { pictures: boolean; audio: boolean }): RenderGraph {
    const { inputs, frames, part, pieces, sounds, timeline } = this
    const labels = sounds.map((_, i) => `[a${i}]`).join('')
    const mix = sounds.length > 0 ? `amix=inputs=${sounds.length + 1}:duration=first:normalize=0` : 'anull'
    const heard = [...sounds, `${silence(frames, timeline.fps)}[silence]`, `[silence]${labels}${mix}[aout]`]
    const start = part.from > 0 ? `,setpts=PTS-${part.from}` : ''
    const film = [...pieces, `[base${pieces.length - 1}]format=yuv420p,${COLORS}${start}[vout]`]
    const graph = [...(pictures ? film : []), ...(audio ? heard : [])].join(';')
    return { inputs, graph, video: '[vout]', audio: '[aout]' }
  }
}

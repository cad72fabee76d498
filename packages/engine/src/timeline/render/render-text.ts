import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { DrawnClip, TextClip, Timeline } from '@pelmoria/contract'
import type { Pixels, TextParams } from '../../image'
import { Slots } from '../slots'
import { lengthOf, rateOf } from './expressions'
import { isShown } from './shown-parts'

/** How many texts are drawn at once: one for each drawing thread. */
const DRAWN_AT_ONCE = 3
/** Up to this frame size, animated texts may be drawn up to twice as large as the frame. */
const ROOMY_PIXELS = 1920 * 1088

export interface TextLayer {
  png: string
  /** Only for animated texts, whose picture contains just the text: its size, anchor position and scale. */
  crop?: { width: number; height: number; x: number; y: number; scale: number }
}

export interface RenderedText {
  /** For each track, one ffmpeg list with the pictures of all texts that neither move nor fade. */
  lists: ReadonlyMap<string, string>
  /** The pictures of the texts that are not in `lists`, by clip id. */
  layers: ReadonlyMap<string, TextLayer>
}

interface RenderOptions {
  pixels: Pick<Pixels, 'run'>
  signal: AbortSignal
  /** Draws only the texts that are visible in these frames. */
  frames?: readonly number[]
  /** Reports the progress, since a long film has thousands of texts. */
  onDrawn?(done: number, all: number): void
}

/** Draws the text clips of a timeline into pictures in the folder `dir`. */
export const renderText = async (
  timeline: Timeline,
  drawn: ReadonlyMap<string, DrawnClip>,
  dir: string,
  { pixels, signal, frames, onDrawn }: RenderOptions,
): Promise<RenderedText> => {
  const { width, height, fps } = timeline
  const frame = { width, height }
  const lists = new Map<string, string>()
  const layers = new Map<string, TextLayer>()
  const work: (() => Promise<unknown>)[] = []
  const newFile = () => path.join(dir, `t${work.length}.png`)
  let gap: string | undefined

  const queueFrame = (text?: TextParams): string => {
    const png = newFile()
    work.push(async () => writeFile(png, await pixels.run('textFrame', { frame, text }, signal)))
    return png
  }
  const queueMovingText = (clip: TextClip): void => {
    const png = newFile()
    work.push(async () => {
      const picture = await pixels.run(
        'textPicture',
        { frame, ...drawingParams(clip, width, height) },
        signal,
      )
      const { png: bytes, ...crop } = picture
      await writeFile(png, bytes)
      layers.set(clip.id, { png, crop })
    })
  }

  for (const [i, track] of timeline.tracks.entries()) {
    if (track.kind !== 'text') continue
    const still: ListEntry[] = []
    for (const clip of track.clips) {
      const span = drawn.get(clip.id)
      if (!span || !isShown(span, frames)) continue
      if (clip.keys?.length) queueMovingText(clip)
      // With `frames` use no list: ffmpeg would have to play it from the start of the film.
      else if (frames || clip.transitionIn || clip.transitionOut)
        layers.set(clip.id, { png: queueFrame(paramsOf(clip)) })
      else still.push({ png: queueFrame(paramsOf(clip)), from: span.start, to: span.end })
    }
    if (still.length === 0) continue
    gap ??= queueFrame()
    const list = path.join(dir, `list${i}.txt`)
    await writeFile(list, concatList(still, gap, fps))
    lists.set(track.id, list)
  }
  await drawAll(work, onDrawn)
  return { lists, layers }
}

/** The text's appearance, without its time. */
const paramsOf = ({
  id: _,
  at: _at,
  duration: _duration,
  transitionIn: _in,
  transitionOut: _out,
  keys: _keys,
  ...text
}: TextClip): TextParams => text

/** The parameters for drawing a text at its largest size, since ffmpeg would blur it when enlarging. */
const drawingParams = (clip: TextClip, width: number, height: number) => {
  const maxGrowth = width * height <= ROOMY_PIXELS ? 2 : 1
  return {
    text: paramsOf(clip),
    scale: Math.max(...(clip.keys ?? []).map(({ scale = 0 }) => scale)) || 1,
    most: { width: width * maxGrowth, height: height * maxGrowth },
  }
}

interface ListEntry {
  png: string
  from: number
  to: number
}

/**
 * An ffmpeg list of pictures, with empty ones in the gaps. ffmpeg ignores the duration of the last entry, so an empty
 * one follows.
 */
export const concatList = (clips: readonly ListEntry[], gap: string, fps: number): string => {
  const entries: ListEntry[] = []
  let free = 0
  for (const clip of clips.toSorted((a, b) => a.from - b.from)) {
    if (clip.from > free) entries.push({ png: gap, from: free, to: clip.from })
    entries.push(clip)
    free = clip.to
  }
  entries.push({ png: gap, from: free, to: free + 1 })
  return entries.reduce(
    (text, { png, from, to }) =>
      `${text}file '${path.basename(png)}'\noption framerate ${rateOf(fps)}\nduration ${lengthOf(from, to, fps)}\n`,
    'ffconcat version 1.0\n',
  )
}

/** Draws with limited concurrency. After a failure no further drawing starts. */
const drawAll = async (
  work: readonly (() => Promise<unknown>)[],
  onDrawn?: RenderOptions['onDrawn'],
): Promise<void> => {
  const slots = new Slots(DRAWN_AT_ONCE)
  let done = 0
  let failure: unknown
  const drawOne = async (draw: () => Promise<unknown>) => {
    if (failure) return
    await draw().catch((error: unknown) => {
      failure ??= error
    })
    onDrawn?.(++done, work.length)
  }
  await Promise.all(work.map((draw) => slots.run(() => drawOne(draw))))
  if (failure) throw failure
}

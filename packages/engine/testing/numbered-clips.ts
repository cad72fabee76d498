// Videos in which each frame shows its own number as black and white blocks, so that tests can identify every frame.
import { execFileSync } from 'node:child_process'
import type { Raster } from '../src/image/pixels/raster'
import { runFfmpeg } from './clips'

const BLOCK = 8
const [ACROSS, DOWN] = [8, 2]
export const NUMBERED = { width: ACROSS * BLOCK, height: DOWN * BLOCK }
const PIXELS = NUMBERED.width * NUMBERED.height
/** Brightness plus the two colour planes, which have a quarter of the size each. */
const FRAME_BYTES = PIXELS * 1.5
const [DARK, LIGHT] = [16, 235]

/** The brightness of each block in a frame. */
export type Blocks = number[]

/** The last block is always white, so that no frame looks empty. */
export const blocksOf = (number: number): Blocks =>
  Array.from({ length: ACROSS * DOWN }, (_, bit) => (((number | 0x8000) >> bit) & 1 ? LIGHT : DARK))

export const BLACK: Blocks = Array.from({ length: ACROSS * DOWN }, () => DARK)
export const WHITE: Blocks = BLACK.map(() => LIGHT)

const blockAt = (pixel: number): number =>
  Math.floor(pixel / NUMBERED.width / BLOCK) * ACROSS + Math.floor((pixel % NUMBERED.width) / BLOCK)

/** Writes a video with this number of frames. `options` are further ffmpeg arguments, for sound or filters. */
export const writeNumbered = (file: string, frames: number, rate: string, ...options: string[]): string => {
  const input = Buffer.alloc(frames * FRAME_BYTES, 128)
  for (let frame = 0; frame < frames; frame++) {
    const blocks = blocksOf(frame)
    for (let at = 0; at < PIXELS; at++) input[frame * FRAME_BYTES + at] = blocks[blockAt(at)] ?? 0
  }
  const size = `${NUMBERED.width}x${NUMBERED.height}`
  execFileSync(
    'ffmpeg',
    [
      ...['-hide_banner', '-loglevel', 'error', '-y', '-f', 'rawvideo', '-pix_fmt', 'yuv420p', '-s', size],
      ...[
        '-r',
        rate,
        '-i',
        '-',
        ...options,
        '-pix_fmt',
        'yuv420p',
        '-crf',
        '10',
        '-preset',
        'ultrafast',
        file,
      ],
    ],
    { input },
  )
  return file
}

/** Reads the brightness at the centre of each block. */
const readMiddles = (lightAt: (pixel: number) => number): Blocks =>
  Array.from({ length: ACROSS * DOWN }, (_, block) => {
    const row = Math.floor(block / ACROSS) * BLOCK + BLOCK / 2
    const column = (block % ACROSS) * BLOCK + BLOCK / 2
    return lightAt(row * NUMBERED.width + column)
  })

/** Reads a single frame from a picture. */
export const blocksIn = ({ data }: Raster): Blocks =>
  readMiddles((pixel) => DARK + ((data[pixel * 4] ?? 0) * (LIGHT - DARK)) / 255)

/** Reads every frame of a video. */
export const readBlocks = (film: string): Blocks[] => {
  const bytes = runFfmpeg(
    ...['-i', film, '-an', '-fps_mode', 'passthrough', '-f', 'rawvideo', '-pix_fmt', 'yuv420p', '-'],
  )
  return Array.from({ length: bytes.length / FRAME_BYTES }, (_, frame) =>
    readMiddles((pixel) => bytes[frame * FRAME_BYTES + pixel] ?? 0),
  )
}

/** The frames that differ from the expected ones, each with both values. */
export const wrongFrames = (film: string | readonly Blocks[], expected: readonly Blocks[]) => {
  const seen = typeof film === 'string' ? readBlocks(film) : film
  const differs = (a: Blocks = [], b: Blocks = []) =>
    // tolerance for changes by the codec
    a.length !== b.length || a.some((light, i) => Math.abs(light - (b[i] ?? 0)) > 20)
  return Array.from({ length: Math.max(seen.length, expected.length) }, (_, frame) => ({
    frame,
    expected: expected[frame],
    seen: seen[frame],
  })).filter((one) => differs(one.expected, one.seen))
}

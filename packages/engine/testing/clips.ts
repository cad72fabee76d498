// Makes small clips and sounds with the real ffmpeg, and tells what a made one shows and plays.
import { execFileSync } from 'node:child_process'

type Color = 'red' | 'lime' | 'blue' | 'white' | 'black'

const COLORS: Record<Color, number[]> = {
  red: [255, 0, 0],
  lime: [0, 255, 0],
  blue: [0, 0, 255],
  white: [255, 255, 255],
  black: [0, 0, 0],
}

export const runFfmpeg = (...args: string[]): Buffer =>
  execFileSync('ffmpeg', ['-hide_banner', '-loglevel', 'error', '-y', ...args], { maxBuffer: 1e9 })

interface ClipOptions {
  size?: string
  rate?: number
  /** Of its sound, in Hz; without one it is silent. */
  pitch?: number
  /** When the sound does not end with the picture. */
  soundSeconds?: number
}

/** Writes a clip that shows each colour for a second. */
export const writeClip = (file: string, colors: Color[], options: ClipOptions = {}): string => {
  const { size = '160x90', rate = 25, pitch, soundSeconds = colors.length } = options
  const pictures = colors.flatMap((color) => ['-f', 'lavfi', '-i', `color=${color}:s=${size}:r=${rate}:d=1`])
  const sound = pitch ? ['-f', 'lavfi', '-i', `sine=${pitch}:d=${soundSeconds}`] : []
  const joined = `${colors.map((_, i) => `[${i}]`).join('')}concat=n=${colors.length}[v]`
  const maps = ['-map', '[v]', ...(pitch ? ['-map', `${colors.length}`] : [])]
  const fast = file.endsWith('.mp4') ? ['-preset', 'ultrafast'] : []
  runFfmpeg(...pictures, ...sound, '-filter_complex', joined, ...maps, '-pix_fmt', 'yuv420p', ...fast, file)
  return file
}

export const writeSound = (file: string, pitch: number, seconds: number): string => {
  runFfmpeg('-f', 'lavfi', '-i', `sine=${pitch}:d=${seconds}`, file)
  return file
}

const nearest = (pixel: Uint8Array): Color => {
  const distance = (color: Color) =>
    COLORS[color].reduce((sum, part, i) => sum + Math.abs(part - (pixel[i] ?? 0)), 0)
  return (Object.keys(COLORS) as Color[]).reduce((best, color) =>
    distance(color) < distance(best) ? color : best,
  )
}

/** Joins equal neighbours: how often each value comes in a row. */
const runs = <T>(values: readonly T[]): [T, number][] => {
  const found: [T, number][] = []
  for (const value of values) {
    const last = found.at(-1)
    if (last?.[0] === value) last[1]++
    else found.push([value, 1])
  }
  return found
}

/** The colours that a clip or picture shows, each with its number of frames. */
export const shownColors = (file: string): [Color, number][] => {
  const pixels = runFfmpeg('-i', file, '-an', '-vf', 'scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
  return runs(Array.from({ length: pixels.length / 3 }, (_, i) => nearest(pixels.subarray(i * 3, i * 3 + 3))))
}

const RATE = 8000
const WINDOW = RATE / 10
/** Below it is the noise that a codec adds to silence. */
const AUDIBLE = 0.005

const samplesOf = (file: string): Float32Array => {
  const bytes = runFfmpeg('-i', file, '-vn', '-ac', '1', '-ar', String(RATE), '-f', 'f32le', '-')
  return new Float32Array(new Uint8Array(bytes).buffer)
}

/** How loud each tenth of a second is: the root of the mean square. */
export const loudness = (file: string): number[] => {
  const samples = samplesOf(file)
  // A codec may add or lose a few hundredths of a second at the end.
  return Array.from({ length: Math.floor(samples.length / WINDOW + 0.25) }, (_, i) => {
    const window = samples.subarray(i * WINDOW, (i + 1) * WINDOW)
    return Math.sqrt(window.reduce((sum, sample) => sum + sample * sample, 0) / window.length)
  })
}

/** The pitches in Hz that are heard one after the other (0 for silence), each with its tenths of a second. */
export const heardPitches = (file: string): [number, number][] => {
  const samples = samplesOf(file)
  const pitches = loudness(file).map((level, i) => {
    if (level < AUDIBLE) return 0
    const window = samples.subarray(i * WINDOW, (i + 1) * WINDOW)
    const rises = window.filter((sample, at) => sample > AUDIBLE && (window[at - 1] ?? 1) <= AUDIBLE)
    return Math.round((rises.length * RATE) / window.length / 100) * 100
  })
  return runs(pitches)
}

/** The seconds at which sound begins after a silence, and those at which it ends. */
export const soundSpans = (file: string): [number, number][] => {
  const spans: [number, number][] = []
  samplesOf(file).forEach((sample, i) => {
    if (Math.abs(sample) < 0.02) return
    const last = spans.at(-1)
    if (last && i / RATE - last[1] < 0.05) last[1] = i / RATE
    else spans.push([i / RATE, i / RATE])
  })
  return spans
}

// Creates short videos and sounds with the real ffmpeg, and analyses the ones that the engine creates.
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
  /** Frequency of the tone in Hz; without it the video is silent. */
  pitch?: number
  /** Length of the sound, if it differs from that of the video. */
  soundSeconds?: number
}

/** Writes a video that shows each colour for one second. */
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

/** Run-length encoding: each value with the number of its repetitions in a row. */
const runLengths = <T>(values: readonly T[]): [T, number][] => {
  const found: [T, number][] = []
  for (const value of values) {
    const last = found.at(-1)
    if (last?.[0] === value) last[1]++
    else found.push([value, 1])
  }
  return found
}

/** The colours that a video or picture shows, each with its number of frames. */
export const shownColors = (file: string): [Color, number][] => {
  const pixels = runFfmpeg('-i', file, '-an', '-vf', 'scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
  return runLengths(
    Array.from({ length: pixels.length / 3 }, (_, i) => nearest(pixels.subarray(i * 3, i * 3 + 3))),
  )
}

const RATE = 8000
const WINDOW = RATE / 10
/** Codecs add noise below this level to silence. */
const AUDIBLE = 0.005

const samplesOf = (file: string): Float32Array => {
  const bytes = runFfmpeg('-i', file, '-vn', '-ac', '1', '-ar', String(RATE), '-f', 'f32le', '-')
  return new Float32Array(new Uint8Array(bytes).buffer)
}

/** The loudness (root mean square) of each tenth of a second. */
export const loudness = (file: string): number[] => {
  const samples = samplesOf(file)
  // Codecs may add or remove a few hundredths of a second at the end.
  return Array.from({ length: Math.floor(samples.length / WINDOW + 0.25) }, (_, i) => {
    const window = samples.subarray(i * WINDOW, (i + 1) * WINDOW)
    return Math.sqrt(window.reduce((sum, sample) => sum + sample * sample, 0) / window.length)
  })
}

/** The successive pitches in Hz (0 for silence), each with its length in tenths of a second. */
export const heardPitches = (file: string): [number, number][] => {
  const samples = samplesOf(file)
  const pitches = loudness(file).map((level, i) => {
    if (level < AUDIBLE) return 0
    const window = samples.subarray(i * WINDOW, (i + 1) * WINDOW)
    const rises = window.filter((sample, at) => sample > AUDIBLE && (window[at - 1] ?? 1) <= AUDIBLE)
    return Math.round((rises.length * RATE) / window.length / 100) * 100
  })
  return runLengths(pitches)
}

/** Start and end of each sound between silences, in seconds. */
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

import type { FfmpegRunner } from '../flow/media-runners'
import { decimal } from './media-args'

export interface MediaProbe {
  seconds: number | null
  /** The frame as it is shown: in square pixels, after its rotation. */
  width: number | null
  height: number | null
  audio: boolean
  /** The way in which a video holds more light than usual. */
  hdr?: 'hlg' | 'pq'
  /** A video that says so has the colours of a small one, whatever its size. Many phones film that way. */
  bt601?: true
}

/** The matrix comes first, after the range. A cover says nothing of its video. */
const BT601 = /^\s*Stream #.*Video:(?!.*\(attached pic\)).*, yuv\w+\((?:\w+, )?(?:bt470bg|smpte170m)\b/m

/** Reads ffmpeg's description of a file. Each line is told by its beginning: titles and file names are in there too. */
export const readProbe = (description: string): MediaProbe => {
  const [, light] = /^\s*Stream #.*Video:.*\b(arib-std-b67|smpte2084)\b/m.exec(description) ?? []
  const [, length] = /^\s*Duration: (\d+:\d\d:\d\d(?:\.\d+)?)/m.exec(description) ?? []
  return {
    seconds: length === undefined ? null : secondsOf(length),
    ...frameSize(description),
    audio: /^\s*Stream #.*Audio:/m.test(description),
    ...(BT601.test(description) && { bt601: true }),
    ...(light && { hdr: light === 'smpte2084' ? 'pq' : 'hlg' }),
  }
}

/** Of "hours:minutes:seconds". */
const secondsOf = (time: string): number => time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0)

/** The cover of a recording is no frame. */
const frameSize = (description: string): Pick<MediaProbe, 'width' | 'height'> => {
  const stream = /^\s*Stream #.*?Video:.*?\b(\d{2,5})x(\d{2,5})\b(?!.*\(attached pic\))/m.exec(description)
  if (!stream) return { width: null, height: null }
  const [rest = ''] = description.slice(stream.index + stream[0].length).split(/^\s*Stream #/m)
  const [width, height] = [Math.round(Number(stream[1]) * pixelShape(rest)), Number(stream[2])]
  const rotation = Number(/displaymatrix: rotation of (-?[\d.]+) degrees/.exec(rest)?.[1] ?? 0)
  return Math.abs(Math.round(rotation)) % 180 === 90 ? { width: height, height: width } : { width, height }
}

/** The width of a pixel against its height. The container's ratio stands after the codec's and overrules it. */
const pixelShape = (stream: string): number => {
  const [line = ''] = stream.split('\n')
  const [, across = 1, down = 1] = [...line.matchAll(/\bSAR ([1-9]\d*):([1-9]\d*)/g)].at(-1) ?? []
  return Number(across) / Number(down)
}

/** What a media file holds. Never fails: of a file that cannot be read it knows nothing. */
export const probe = async (runner: FfmpegRunner, file: string, signal: AbortSignal): Promise<MediaProbe> => {
  // Without an output ffmpeg describes the input and ends with an error.
  const { stderr } = await runner.run(['-hide_banner', '-i', file], { signal })
  return readProbe(stderr)
}

/** Longer than between two frames of a film. */
const HELD_S = 0.2

/** Whether the clip's next frame is some time away. Screen recordings have a new one only when something changes. */
export const isHeldAt = async (
  runner: FfmpegRunner,
  file: string,
  seconds: number,
  signal: AbortSignal,
): Promise<boolean> => {
  const next = ['-ss', decimal(seconds), '-i', file, '-map', '0:v:0', '-vf', 'showinfo', '-frames:v', '1']
  const { stderr } = await runner.run(['-hide_banner', ...next, '-f', 'null', '-'], { signal })
  return Number(/ pts_time:([\d.]+)/.exec(stderr)?.[1] ?? 0) > HELD_S
}

/** When the last frame of a clip is shown, by reading all of it without decoding. */
export const lastFrameSeconds = async (
  runner: FfmpegRunner,
  file: string,
  signal: AbortSignal,
): Promise<number> => {
  const copy = ['-i', file, '-map', '0:v:0', '-c', 'copy', '-f', 'null', '-']
  const { stderr } = await runner.run(['-hide_banner', ...copy], { signal })
  return secondsOf([...stderr.matchAll(/ time=([\d:.]+)/g)].at(-1)?.[1] ?? '0')
}

import type { FfmpegRunner } from '../flow/media-runners'
import { withoutExponent } from './media-args'

export interface MediaProbe {
  seconds: number | null
  /** Size on screen, with square pixels and after rotation. */
  width: number | null
  height: number | null
  audio: boolean
  /** The HDR format of the video. */
  hdr?: 'hlg' | 'pq'
  /** The video declares the colours of SD television. Many phones do that even for large videos. */
  bt601?: true
  transparent?: boolean
  /** The decoder that ffmpeg needs to see the transparency. Its usual one for WebM drops it. */
  decoder?: string
}

/**
 * Matches a video stream that declares the colours of SD television. Skips cover pictures, whose colours say nothing
 * about the video.
 */
const BT601 = /^\s*Stream #.*Video:(?!.*\(attached pic\)).*, yuv\w+\((?:\w+, )?(?:bt470bg|smpte170m)\b/m

/** Pixel formats with an alpha channel. */
const WITH_ALPHA = /^\s*Stream #.*Video:.*, (?:rgba|bgra|argb|abgr|ya\d|pal8|gbrap|yuva)/m
const ALPHA_DECODERS: Partial<Record<string, string>> = { vp8: 'libvpx', vp9: 'libvpx-vp9' }

/**
 * Parses ffmpeg's description of a file. Lines are matched from their beginning, because titles and file names also
 * appear in the text.
 */
export const readProbe = (description: string): MediaProbe => {
  const [, light] = /^\s*Stream #.*Video:.*\b(arib-std-b67|smpte2084)\b/m.exec(description) ?? []
  const [, length] = /^\s*Duration: (\d+:\d\d:\d\d(?:\.\d+)?)/m.exec(description) ?? []
  const decoder = alphaDecoder(description)
  return {
    seconds: length === undefined ? null : secondsOf(length),
    ...frameSize(description),
    audio: /^\s*Stream #.*Audio:/m.test(description),
    ...(BT601.test(description) && { bt601: true }),
    ...(light && { hdr: light === 'smpte2084' ? 'pq' : 'hlg' }),
    ...((decoder || WITH_ALPHA.test(description)) && { transparent: true }),
    ...(decoder && { decoder }),
  }
}

/** The pixel format of a WebM never shows its transparency; only the stream's metadata does. */
const alphaDecoder = (description: string): string | undefined => {
  const stream = /^\s*Stream #.*Video: (vp[89])\b.*/m.exec(description)
  if (!stream) return undefined
  const [metadata = ''] = description.slice(stream.index + stream[0].length).split(/^\s*Stream #/m)
  return /^\s*alpha_mode\s*: 1\s*$/m.test(metadata) ? ALPHA_DECODERS[stream[1] ?? ''] : undefined
}

/** Parses "hours:minutes:seconds". */
const secondsOf = (time: string): number => time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0)

/** Size of the video, ignoring a recording's cover picture. */
const frameSize = (description: string): Pick<MediaProbe, 'width' | 'height'> => {
  const stream = /^\s*Stream #.*?Video:.*?\b(\d{2,5})x(\d{2,5})\b(?!.*\(attached pic\))/m.exec(description)
  if (!stream) return { width: null, height: null }
  const [rest = ''] = description.slice(stream.index + stream[0].length).split(/^\s*Stream #/m)
  const [width, height] = [Math.round(Number(stream[1]) * pixelShape(rest)), Number(stream[2])]
  const rotation = Number(/displaymatrix: rotation of (-?[\d.]+) degrees/.exec(rest)?.[1] ?? 0)
  return Math.abs(Math.round(rotation)) % 180 === 90 ? { width: height, height: width } : { width, height }
}

/** Width of a pixel divided by its height. The container's ratio stands after the codec's and takes precedence. */
const pixelShape = (stream: string): number => {
  const [line = ''] = stream.split('\n')
  const [, across = 1, down = 1] = [...line.matchAll(/\bSAR ([1-9]\d*):([1-9]\d*)/g)].at(-1) ?? []
  return Number(across) / Number(down)
}

/** Reads a media file's properties. Never throws: an unreadable file has none. */
export const probe = async (runner: FfmpegRunner, file: string, signal: AbortSignal): Promise<MediaProbe> => {
  // Without an output, ffmpeg prints the description and exits with an error.
  const { stderr } = await runner.run(['-hide_banner', '-i', file], { signal })
  return readProbe(stderr)
}

/** A frame that stays for longer than this counts as held. Films always show the next one sooner. */
const HELD_S = 0.2

/** Whether the clip shows the same frame for a while. Screen recordings add a frame only when something changes. */
export const isHeldAt = async (
  runner: FfmpegRunner,
  file: string,
  seconds: number,
  signal: AbortSignal,
): Promise<boolean> => {
  const next = [
    '-ss',
    withoutExponent(seconds),
    '-i',
    file,
    '-map',
    '0:v:0',
    '-vf',
    'showinfo',
    '-frames:v',
    '1',
  ]
  const { stderr } = await runner.run(['-hide_banner', ...next, '-f', 'null', '-'], { signal })
  return Number(/ pts_time:([\d.]+)/.exec(stderr)?.[1] ?? 0) > HELD_S
}

/** Time of the last frame, found by reading the whole clip without decoding it. */
export const lastFrameSeconds = async (
  runner: FfmpegRunner,
  file: string,
  signal: AbortSignal,
): Promise<number> => {
  const copy = ['-i', file, '-map', '0:v:0', '-c', 'copy', '-f', 'null', '-']
  const { stderr } = await runner.run(['-hide_banner', ...copy], { signal })
  return secondsOf([...stderr.matchAll(/ time=([\d:.]+)/g)].at(-1)?.[1] ?? '0')
}

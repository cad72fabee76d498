import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { convert } from './ffmpeg'
import { makePicture } from './pictures'

/** A three-second video of a drink, for machines without ffmpeg. */
const sampleClip = (): Promise<Buffer> =>
  readFile(createRequire(import.meta.url).resolve('@pelmoria/stand-ins/sample-clip.mp4'))

const AS_MP4 = '-c:v libx264 -preset ultrafast -pix_fmt yuv420p -c:a aac -movflags +faststart'.split(' ')

interface ClipSize {
  width: number
  height: number
  seconds: number
}

/** The size in pixels for settings such as "720p" and "9:16". */
export const clipSize = (resolution: string, ratio: string, seconds: number): ClipSize => {
  const lines = resolution === '4k' ? 2160 : Number.parseInt(resolution, 10) || 720
  const [across = 16, down = 9] = /^\d+:\d+$/.test(ratio) ? ratio.split(':').map(Number) : []
  const toEven = (side: number) => 2 * Math.round(side / 2)
  const long = toEven((lines * Math.max(across, down)) / Math.min(across, down))
  return across < down
    ? { width: toEven(lines), height: long, seconds }
    : { width: long, height: toEven(lines), seconds }
}

/** Creates a video that pans over a picture while a tone plays. Without a picture, draws one from the prompt. */
export const makeClip = async (prompt: string, size: ClipSize, given?: Buffer): Promise<Buffer> => {
  const { width, height, seconds } = size
  const picture = given ?? (await makePicture({ prompt, width, height }))
  const larger = `scale=${width * 1.25}:${height * 1.25}:force_original_aspect_ratio=increase`
  const still = 'loop=-1:1,setpts=N/24/TB,fps=24'
  const pan = `crop=${width}:${height}:(iw-ow)*t/${seconds}:(ih-oh)/2`
  const tone = ['-f', 'lavfi', '-i', 'sine=frequency=262:beep_factor=3']
  const film = ['-vf', `${larger},${still},${pan}`, '-t', String(seconds)]
  return (await convert(picture, [...tone, ...film, ...AS_MP4], 'mp4')) ?? sampleClip()
}

/** The ffmpeg arguments that simulate each kind of video editing. */
const WORK = {
  extend: ['-vf', 'reverse', '-af', 'areverse'],
  edit: ['-vf', 'hue=h=150'],
  foley: '-f lavfi -i anoisesrc=color=brown:amplitude=0.6 -map 0:v -map 1:a -shortest'.split(' '),
}

export const processClip = async (clip: Buffer, work: keyof typeof WORK): Promise<Buffer> =>
  (await convert(clip, [...WORK[work], ...AS_MP4], 'mp4')) ?? sampleClip()

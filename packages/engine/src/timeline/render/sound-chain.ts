import { type DrawnClip, type MediaClip, secondsOf } from '@pelmoria/contract'
import { f6, secs } from './expressions'

const AUDIO_RATE = 48_000

export const samplesOf = (frames: number, fps: number): number =>
  Math.round(secondsOf(frames, fps) * AUDIO_RATE)

/** An ffmpeg source of silence for this number of frames. */
export const silence = (frames: number, fps: number): string =>
  `anullsrc=r=${AUDIO_RATE}:cl=stereo,atrim=end_sample=${samplesOf(frames, fps)}`

/** The filters for a clip's sound, starting at the input's frame `first`. The clip's own fades are in seconds. */
export const soundChain = (
  clip: MediaClip & { fadeIn?: number; fadeOut?: number },
  { start, end, pre, post, soundIn, soundOut }: DrawnClip,
  fps: number,
  first: number,
): string[] => {
  const frames = end - start + pre + post
  const seconds = secondsOf(frames, fps)
  const { volume = 1, fadeIn = 0, fadeOut = 0 } = clip
  const delay = samplesOf(start - pre, fps)
  const from = secs(first, fps)
  return [
    `atrim=start=${from}:end=${secs(first + frames, fps)}`,
    // Not `PTS-STARTPTS`: sound that starts late in its file must also start late in the clip.
    `asetpts=PTS-${from}/TB`,
    `aresample=${AUDIO_RATE}:async=1:first_pts=0`,
    'aformat=sample_fmts=fltp:channel_layouts=stereo',
    `volume=${f6(volume)}`,
    ...fadeFilter('in', 0, secondsOf(soundIn, fps)),
    ...fadeFilter('in', 0, fadeIn),
    ...fadeFilter('out', Math.max(0, seconds - fadeOut), fadeOut),
    ...fadeFilter('out', secondsOf(frames - soundOut, fps), secondsOf(soundOut, fps)),
    ...(delay > 0 ? [`adelay=delays=${delay}S:all=1`] : []),
  ]
}

/** Leaves out a fade whose length rounds to 0: ffmpeg would use its default length. */
const fadeFilter = (way: 'in' | 'out', from: number, seconds: number): string[] =>
  Number(f6(seconds)) > 0 ? [`afade=t=${way}:st=${f6(from)}:d=${f6(seconds)}`] : []

import { thumbOf } from '../cache/result-store'
import type { FlowValue } from '../flow/flow-value'
import type { FfmpegRunner } from '../flow/media-runners'
import { make } from './make'
import { posterArgs } from './media-args'

/** A picture beside each clip, where this PC has ffmpeg. */
export const makePosters = async (
  ffmpeg: FfmpegRunner | undefined,
  kept: readonly FlowValue[],
  signal: AbortSignal,
): Promise<void> => {
  for (const value of kept) {
    if (!ffmpeg || value.type !== 'video') continue
    // A clip is worth keeping without its poster.
    await make(ffmpeg, 'poster', posterArgs(value.path), thumbOf(value.path), signal).catch(() => {})
  }
}

import { thumbOf } from '../cache/result-store'
import type { FlowValue } from '../flow/flow-value'
import type { FfmpegRunner } from '../flow/media-runners'
import { make } from './make'
import { posterArgs } from './media-args'

/** Makes a preview picture for each clip, if ffmpeg is installed. */
export const makePosters = async (
  ffmpeg: FfmpegRunner | undefined,
  results: readonly FlowValue[],
  signal: AbortSignal,
): Promise<void> => {
  for (const value of results) {
    if (!ffmpeg || value.type !== 'video') continue
    // A clip without a preview is still a result.
    await make(ffmpeg, 'poster', posterArgs(value.path), thumbOf(value.path), signal).catch(() => {})
  }
}

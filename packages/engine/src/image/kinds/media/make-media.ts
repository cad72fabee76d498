import path from 'node:path'
import { make } from '../../ffmpeg/make'
import { probe } from '../../ffmpeg/probe'
import { FFMPEG_COPY } from '../../ffmpeg/texts'
import type { MediaValue } from '../../flow/flow-value'
import type { FfmpegRunner } from '../../flow/media-runners'
import type { NodeResult, RunContext } from '../../flow/run-context'
import { kindOf, sniffMedia } from '../../media/media-types'
import { firstBytes } from '../../media/media-value'
import { MEDIA_COPY } from './texts'

export const needFfmpeg = ({ ffmpeg }: RunContext): FfmpegRunner => {
  if (!ffmpeg) throw new Error(FFMPEG_COPY.missing)
  return ffmpeg
}

interface Wanted {
  /** The name of the step in error messages. */
  what: string
  file: string
  type: MediaValue['type']
}

/** Runs ffmpeg to make one file and stores it as the node's result. */
export const makeMedia = async (
  context: RunContext,
  { what, file, type }: Wanted,
  args: readonly string[],
): Promise<NodeResult> => {
  const ffmpeg = needFfmpeg(context)
  const out = path.join(await context.scratch(), file)
  await make(ffmpeg, what, args, out, context.signal)
  return { values: await keepMade(context, out, type), costUsd: 0 }
}

const keepMade = async (
  context: RunContext,
  file: string,
  want: MediaValue['type'],
): Promise<MediaValue[]> => {
  const mediaType = sniffMedia(firstBytes(file))
  if (!mediaType || kindOf(mediaType) !== want || (want === 'video' && !(await hasPicture(context, file)))) {
    throw new Error(FFMPEG_COPY.failed('결과 확인', MEDIA_COPY.wrongResult))
  }
  return context.keep([{ mediaType, path: file }])
}

/** ffmpeg reports success for a cut beyond the clip's end, but the file has no frames. */
const hasPicture = async (context: RunContext, file: string): Promise<boolean> =>
  (await probe(needFfmpeg(context), file, context.signal)).width !== null

import { isFile } from '../../agents'
import { cut } from '../../core'
import type { FfmpegRunner } from '../flow/media-runners'
import { FFMPEG_COPY } from './texts'

/** The last two lines of the output, in which ffmpeg gives the reason of a failure. */
export const tailOf = (output: string): string => {
  const lines = output.split(/\r?\n/).map((line) => line.trim())
  return cut(lines.filter(Boolean).slice(-2).join(' · '), 300)
}

/**
 * Whether the output file is complete. Some versions of ffmpeg exit with 0 although the disk was full before the end.
 */
export const isWhole = ({ code, stderr }: Awaited<ReturnType<FfmpegRunner['run']>>, out: string): boolean =>
  code === 0 && isFile(out) && !stderr.includes('Error writing trailer')

/** Runs ffmpeg to create one file. `what` names the step in the error message. */
export const make = async (
  runner: FfmpegRunner,
  what: string,
  args: readonly string[],
  out: string,
  signal: AbortSignal,
): Promise<void> => {
  const run = await runner.run(['-hide_banner', '-loglevel', 'error', '-y', ...args, out], { signal })
  if (signal.aborted) throw new Error('cancelled')
  if (!isWhole(run, out)) throw new Error(FFMPEG_COPY.failed(what, tailOf(run.stderr)))
}

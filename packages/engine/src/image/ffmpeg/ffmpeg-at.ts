/*
 * Wraps a program path as an `FfmpegRunner`.
 */
import { runStoppable, type Start } from '../../process'
import type { FfmpegRunner } from '../flow/media-runners'

const KEPT_OUTPUT = 16_000

export const ffmpegAt = (path: string, spawn?: Start): FfmpegRunner => ({
  path,
  async run(args, options) {
    // `keep` follows the spread, so a caller's options cannot override it.
    const { code, output } = await runStoppable(path, args, { ...options, keep: KEPT_OUTPUT }, spawn)
    return { code, stderr: output }
  },
})

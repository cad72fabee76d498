import type { Core } from '../core'
import type { FfmpegRunner, FindNodeFile, Pixels } from '../image'

export interface TimelineDeps extends Pick<Core, 'emit' | 'clock' | 'log'> {
  /** The installed ffmpeg, looked up at each call. */
  ffmpeg(): FfmpegRunner | undefined
  /** Finds the results of generation graphs in a folder. */
  nodeFiles(cwd: string): Promise<FindNodeFile>
  pixels(): Promise<Pick<Pixels, 'run'>>
  freeMemory?(): number
}

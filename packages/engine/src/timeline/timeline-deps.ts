import type { Core } from '../core'
import type { FfmpegRunner, FindNodeFile, Pixels } from '../image'

export interface TimelineDeps extends Pick<Core, 'emit' | 'clock' | 'log'> {
  /** As it is installed now. */
  ffmpeg(): FfmpegRunner | undefined
  /** The results of generation graphs in a folder. */
  nodeFiles(cwd: string): Promise<FindNodeFile>
  pixels(): Promise<Pick<Pixels, 'run'>>
  freeMemory?(): number
}

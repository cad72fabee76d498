import type { Core } from '../../core'
import type { WatchFolder } from '../../folder-boards'
import type { Sleep } from '../flow/default-sleep'
import type { BlenderRunner, FfmpegRunner } from '../flow/media-runners'
import type { ModelAdapter, ModelFetch } from '../flow/model-adapter'
import type { JobIndex } from '../jobs/job-index'
import type { Pixels } from '../pixels/pixels'
import type { RunPc } from '../run/run-options'
import type { ImageSpend } from '../spend/image-spend'
import type { ModelKeys } from './model-keys'

/** One of the person's other PCs. */
export interface OtherPc {
  id: string
  name: string
  online: boolean
}

/** A question to the person about a run. */
export interface AskedRun {
  id: string
  /** Resolves to true when the person agreed. */
  done: Promise<boolean>
  /** Withdraws the question. */
  close(): void
}

export interface ImageDeps extends Pick<Core, 'emit' | 'clock' | 'log'> {
  keys: ModelKeys
  spend: ImageSpend
  /** The models in the cloud. */
  models: readonly ModelAdapter[]
  /** The models of this PC. Empty while the runtime is not installed. */
  localModels?(): readonly ModelAdapter[]
  fetch: ModelFetch
  pixels: Pixels
  ffmpeg?(): FfmpegRunner | undefined
  blender?(): BlenderRunner | undefined
  jobs: JobIndex
  /** Shows an approval card in the conversation, or in the assistant's if the key is null. */
  ask(sessionKey: string | null, tool: string, summary: string, input: object): AskedRun
  /** Posts a note into a conversation, if it still exists. */
  notify(sessionKey: string, text: string): void
  /** Runs nodes on the person's other PCs. */
  remote?: RunPc['remote']
  pcs?(): Promise<OtherPc[]>
  videoPollMs?: number
  sleep?: Sleep
  watch?: WatchFolder
}

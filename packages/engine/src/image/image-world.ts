import type { ImageKeys } from '../vault'
import type { Sleep } from './flow/default-sleep'
import type { CreditsConfig } from './keys/credits-config'
import type { VideoToolsWorld } from './video-tools-world'

/** What the shell provides to the image service, and what tests replace. */
export interface ImageWorld extends Pick<VideoToolsWorld, 'imageFetch'> {
  /** The encrypted keys of picture and video providers. */
  imageKeys?: ImageKeys
  /** Credits of the cloud account, which pay for pictures. */
  imageCredits?: CreditsConfig
  /** Path of the worker program for pictures. Without it, that work blocks the engine. */
  pixelWorkerPath?: string
  /** Address of a stand-in for all model providers. */
  imageProviders?: string
  /** Polls clip jobs at shorter intervals. */
  videoPoll?: { videoPollMs?: number; sleep?: Sleep }
}

import type { ImageKeys } from '../vault'
import type { Sleep } from './flow/default-sleep'
import type { CreditsConfig } from './keys/credits-config'
import type { VideoToolsWorld } from './video-tools-world'

/** What the outside gives the image service, or may replace. */
export interface ImageWorld extends Pick<VideoToolsWorld, 'imageFetch'> {
  /** The sealed keys of picture and video providers. */
  imageKeys?: ImageKeys
  /** Credits of the cloud account, which pay for pictures. */
  imageCredits?: CreditsConfig
  /** The program of the threads that work on pictures; without it that work holds up the engine. */
  pixelWorkerPath?: string
  /** A stand-in for all providers of models. */
  imageProviders?: string
  /** Shorter pauses between looks at a video job. */
  videoPoll?: { videoPollMs?: number; sleep?: Sleep }
}

import type { ImageKeys } from '../vault'
import type { LocalImageDeps } from './local/local-image'

/** What the shell provides for picture models on this PC, and what tests replace. */
export interface LocalImageWorld {
  imageKeys?: ImageKeys
  /** Where the build has put the worker script. */
  imageWorkerScript?: string
  /** Used to download models. */
  modelFetch?: typeof fetch
  imageLocal?: Partial<LocalImageDeps>
}

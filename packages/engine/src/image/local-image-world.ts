import type { ImageKeys } from '../vault'
import type { LocalImageDeps } from './local/local-image'

/** What the outside gives picture generation on this PC, or may replace. */
export interface LocalImageWorld {
  imageKeys?: ImageKeys
  /** Where the build has put the worker script. */
  imageWorkerScript?: string
  /** Fetches models. */
  modelFetch?: typeof fetch
  imageLocal?: Partial<LocalImageDeps>
}

import type { EngineClient } from '@pelmoria/contract'
import type { Gateway } from '../tool-servers'
import type { VaultBrowser, VaultCapture } from '../vault'
import type { EngineWorld } from './engine-world'

/** What `createEngine` is given. */
export interface EngineDeps {
  /** The person's data folder. */
  dataDir: string
  /** This PC's id, from `pcIdFor`. */
  pcId: string
  /** Replaces parts of the outside world. */
  deps?: Partial<EngineWorld>
}

/** The whole back end. It answers every caller alike: a page's bridge, a phone and the application's own windows. */
export interface Engine extends Pick<EngineClient, 'call' | 'onEvent'>, VaultBrowser {
  /** Starts the services and takes up the work that the last end of the application cut short. */
  start(): Promise<void>
  /** Ends every agent and closes the database. */
  stop(): Promise<void>
  /** Before a quit: forces a running recording to disk, and has the next start go on with whatever ends meanwhile. */
  flush(): void
  /** Whether an agent works without the person watching. */
  workingAlone(): boolean
  /** Starts the loopback tool gateway on first use; every later use gets the same start. */
  gateway(): Promise<Gateway>
  /** For the browser's offer to save a sign-in; null without the vault's dependencies. */
  vaultCapture: VaultCapture | null
}

import type { EngineClient } from '@pelmoria/contract'
import type { Gateway } from '../tool-servers'
import type { VaultBrowser, VaultCapture } from '../vault'
import type { EngineWorld } from './engine-world'

/** The arguments of `createEngine`. */
export interface EngineDeps {
  /** The person's data folder. */
  dataDir: string
  /** This PC's id, as returned by `pcIdFor`. */
  pcId: string
  /** Replaces parts of `EngineWorld`. */
  deps?: Partial<EngineWorld>
}

/** The whole back end. All callers use the same methods: pages, phones and the application's own windows. */
export interface Engine extends Pick<EngineClient, 'call' | 'onEvent'>, VaultBrowser {
  /** Starts the services and resumes the work that the last quit or crash interrupted. */
  start(): Promise<void>
  /** Ends every agent and closes the database. */
  stop(): Promise<void>
  /**
   * Call this before a quit. Writes a running recording to disk. An agent that ends from now on is resumed by the next
   * start.
   */
  flush(): void
  /** Whether anything runs without the person watching, such as an agent, a shell or a download. */
  workingAlone(): boolean
  /** Starts the gateway for tools on first use. Later calls return the same promise. */
  gateway(): Promise<Gateway>
  /** A new id for each copy of the data folder on another PC; undefined if it was never copied. */
  copyId: string | undefined
  /** For the browser's offer to save a sign-in. Null if there is no vault. */
  vaultCapture: VaultCapture | null
}

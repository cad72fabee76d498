import { type Admission, Credentials } from './credentials'
import type { Peer } from './wire'

/** An accepted device, until it disconnects. */
export interface Connection extends Admission {
  ticket: string
  device: Peer
  /** Connects the host's data link to the device. Can be used once, then it is removed. */
  attach?: (data: Peer) => void
}

/** The relay's state for one PC. */
export interface Host {
  generation: number
  control: Peer | null
  credentials: Credentials
  connections: Map<string, Connection>
}

export const newHost = (): Host => ({
  generation: 0,
  control: null,
  credentials: new Credentials(),
  connections: new Map(),
})

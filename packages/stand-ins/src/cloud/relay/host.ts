import { type Admission, Credentials } from './credentials'
import type { Peer } from './wire'

/** A device that was let in, from then until it closes. */
export interface Connection extends Admission {
  ticket: string
  device: Peer
  /** Joins the host's data link to the device. Gone once it was used. */
  attach?: (data: Peer) => void
}

/** What the relay knows of one PC. */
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

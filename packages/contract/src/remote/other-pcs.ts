import type { EngineEvent } from '../engine-api'
import type { PcRow } from './pc-row'

/** The connection of this PC to another one. */
export type RelayConnectionState =
  | 'connecting'
  | 'handshaking'
  | 'connected'
  | 'reconnecting'
  | 'host-offline'
  | 'needs-approval'
  | 'host-key-mismatch'
  | 'closed'

/** The message of a call that found no connection, and so never left. */
export const NOT_REACHED = 'PC에 연결하지 못했어요'

/** A failed call on another PC. Usual codes: "pc_only", "timeout", "disconnected", "unauthorized". */
export class RemoteCallError extends Error {
  constructor(
    message: string,
    readonly code: string | null = null,
  ) {
    super(message)
  }
}

export interface OtherPc extends PcRow {
  /** This PC holds a pairing with it. */
  paired: boolean
}

export interface OtherPcsList {
  /** The id of this PC's own row. */
  selfId: string | null
  pcs: OtherPc[]
}

/** The immediate answer to a pairing; after "requested", a "paired" event tells how it ended. */
export type PairStart =
  { kind: 'requested'; code: string } | { kind: 'unknown-pc' | 'rate-limited' | 'not-enabled' | 'failed' }

export interface PairEnd {
  kind: 'paired' | 'denied' | 'expired' | 'bad-seal' | 'host-failed' | 'failed'
}

export type OtherPcsEvent =
  /** The set of paired PCs changed. */
  | { type: 'changed' }
  | { type: 'state'; pcId: string; state: RelayConnectionState }
  | { type: 'event'; pcId: string; event: EngineEvent }
  | { type: 'paired'; pcId: string; result: PairEnd }

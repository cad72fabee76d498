import type { EngineEvent } from '../engine-api'
import type { PcRow } from './pc-row'

/** State of this PC's connection to another PC. */
export type RelayConnectionState =
  | 'connecting'
  | 'handshaking'
  | 'connected'
  | 'reconnecting'
  | 'host-offline'
  | 'needs-approval'
  | 'host-key-mismatch'
  | 'closed'

/** The error message of a call that was never sent, because there was no connection. */
export const NOT_REACHED = 'PC에 연결하지 못했어요'

/** A call that failed on another PC. Usual codes: "pc_only", "timeout", "disconnected", "unauthorized". */
export class RemoteCallError extends Error {
  constructor(
    message: string,
    readonly code: string | null = null,
  ) {
    super(message)
  }
}

export interface OtherPc extends PcRow {
  /** This PC is paired with that one. */
  paired: boolean
}

export interface OtherPcsList {
  /** The id of this PC in the list. */
  selfId: string | null
  pcs: OtherPc[]
}

/** The first result of a pairing. After "requested", a "paired" event reports how it ended. */
export type PairStart =
  { kind: 'requested'; code: string } | { kind: 'unknown-pc' | 'rate-limited' | 'not-enabled' | 'failed' }

export interface PairEnd {
  kind: 'paired' | 'denied' | 'expired' | 'bad-seal' | 'host-failed' | 'failed'
}

export type OtherPcsEvent =
  /** The list of paired PCs has changed. */
  | { type: 'changed' }
  | { type: 'state'; pcId: string; state: RelayConnectionState }
  | { type: 'event'; pcId: string; event: EngineEvent }
  | { type: 'paired'; pcId: string; result: PairEnd }

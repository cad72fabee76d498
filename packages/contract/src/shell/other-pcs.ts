import type { OtherPcsEvent, OtherPcsList, PairStart, RelayConnectionState } from '../remote'
import type { Channels } from './channels'

/** Errors are returned, not thrown: a thrown error would lose its `code` on the way to the page. */
export type OtherPcsAnswer<Result> = { result: Result } | { error: string; code?: string }

/** The person's other PCs, reached through the relay. */
export interface ShellOtherPcs {
  list(): Promise<OtherPcsAnswer<OtherPcsList>>
  pair(pcId: string): Promise<OtherPcsAnswer<PairStart>>
  cancelPair(pcId: string): Promise<OtherPcsAnswer<void>>
  connect(pcId: string): Promise<OtherPcsAnswer<RelayConnectionState>>
  call(pcId: string, method: string, params?: unknown): Promise<OtherPcsAnswer<unknown>>
  unpair(pcId: string): Promise<OtherPcsAnswer<void>>
  onEvent(listener: (event: OtherPcsEvent) => void): () => void
}

export const OTHER_PCS_CHANNELS: Channels<ShellOtherPcs> = {
  list: ['request', 'otherPcs:list'],
  pair: ['request', 'otherPcs:pair'],
  cancelPair: ['request', 'otherPcs:cancelPair'],
  connect: ['request', 'otherPcs:connect'],
  call: ['request', 'otherPcs:call'],
  unpair: ['request', 'otherPcs:unpair'],
  onEvent: ['push', 'otherPcs:event'],
}

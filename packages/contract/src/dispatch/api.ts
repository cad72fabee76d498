import type { DispatchOrder, DispatchView } from './dispatch-view'

export interface PairCode {
  code: string
  expiresAt: number
  /** Fingerprint of the central's key. The central is the program on this PC that sends orders to agents. */
  central: string
}

export interface DispatchMethods {
  'dispatch.list': (p: object) => DispatchView
  'dispatch.pairCode': (p: object) => PairCode
  'dispatch.answer': (p: { agent: string; allow: boolean }) => { ok: true }
  'dispatch.revoke': (p: { agent: string }) => { ok: true }
  'dispatch.order': (p: { agent: string; action: string; args?: object }) => { order: DispatchOrder }
  'dispatch.settle': (p: { order: string; to: 'confirmed' | 'closed' }) => { order: DispatchOrder }
}

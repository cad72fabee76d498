/** The read-only checks that an agent on a remote PC can run, in the order in which they are offered. */
const DISPATCH_ACTION_LABELS = {
  'system.summary': '시스템 점검',
  'network.check': '네트워크 확인',
  'printers.list': '프린터 확인',
  'services.status': '서비스 상태',
  'processes.top': '프로그램 확인',
  'events.recent': '오류 기록',
  'updates.pending': '업데이트 확인',
  'app.logs': '앱 로그',
} as const

export type DispatchAction = keyof typeof DISPATCH_ACTION_LABELS

export const DISPATCH_ACTIONS = Object.keys(DISPATCH_ACTION_LABELS) as DispatchAction[]

export const isDispatchAction = (action: unknown): action is DispatchAction =>
  DISPATCH_ACTIONS.includes(action as DispatchAction)

export const dispatchActionLabel = (action: string): string =>
  isDispatchAction(action) ? DISPATCH_ACTION_LABELS[action] : action

export const ORDER_STATES = [
  'sent',
  'received',
  'reported',
  'failed',
  'confirmed',
  'closed',
  'cancelled',
  'expired',
] as const

export type OrderState = (typeof ORDER_STATES)[number]

interface AgentIdentity {
  id: string
  name: string
  os: string
  version: string
  /** Fingerprint of the agent's key. The person compares it on both screens. */
  fingerprint: string
}

/** A small program on another PC of the person, which runs the checks that this PC orders. */
export interface DispatchAgent extends AgentIdentity {
  state: 'active' | 'revoked'
  online: boolean
  pairedAt: number
  revokedAt: number | null
  lastSeen: number | null
  /** The person at that PC has switched remote checks off. */
  off: boolean
  actions: string[]
  /** The names in the agent's allow list. */
  choices: { hosts: string[]; services: string[]; apps: string[] }
  /** Why the agent could not read its allow list. */
  allowError: string | null
}

/** An agent that waits to be paired. */
export interface PendingAgent extends AgentIdentity {
  at: number
  expiresAt: number
}

export interface DispatchOrder {
  id: string
  agent: string
  action: string
  state: OrderState
  created: number
  updated: number
  deadline: number
  /** The remote PC's report. */
  result: unknown
  error: string | null
  note: string | null
  args: Record<string, unknown>
  attempt: number
  /** The id of the order that this one repeats. */
  retryOf: string | null
}

export const isOrderRunning = ({ state }: DispatchOrder): boolean => state === 'sent' || state === 'received'

export const orderHasReport = ({ state }: DispatchOrder): boolean =>
  state === 'reported' || state === 'confirmed' || state === 'closed'

export interface DispatchView {
  central: { id: string; fingerprint: string } | null
  agents: DispatchAgent[]
  pending: PendingAgent[]
  orders: DispatchOrder[]
}

import type { Approval, ApprovalDecision, ApprovalMode } from './approval'

export interface ApprovalMethods {
  'approval.decide': (p: {
    id: string
    decision: ApprovalDecision
    updatedInput?: unknown
    remember?: boolean
    /** The decision came from a paired phone, which may not give every consent. The relay sets this. */
    fromDevice?: true
  }) => { ok: boolean; message?: string }
  'approval.rules': (p: object) => {
    rules: string[]
    auto: boolean
    mode: ApprovalMode
    /** The person has not chosen a mode yet: conversations use "all", but project managers use "auto". */
    managersAsk: boolean
  }
  'approval.setMode': (p: { mode: ApprovalMode }) => { ok: true }
  'approval.setAuto': (p: { auto: boolean }) => { ok: true }
  'approval.forget': (p: { rule: string }) => { ok: true }
}

export interface ApprovalEvents {
  'approval.requested': { approval: Approval }
  'approval.decided': { approval: Approval }
}

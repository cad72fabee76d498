import type { MethodParams, MethodResult } from '@pelmoria/contract'
import type { Emit, Log } from '../core'
import type { ApprovalSettings } from './approval-settings'
import type { ApprovalStore } from './approval-store'
import { CARD_REFUSALS } from './check/permission-texts'
import type { VaultHooks } from './vault/vault-hooks'
import { SECRET_REQUEST } from './vault/vault-tools'

export interface ApprovalDeps {
  approvals: ApprovalStore
  approvalSettings: ApprovalSettings
  /** Absent while this PC has no vault. */
  vault?: VaultHooks
  emit: Emit
  log: Log
}

const DECISIONS: readonly string[] = ['approve', 'edit', 'decline']

/** The person's answer to a card, from whatever surface it came. */
export const decideApproval = (
  { approvals, approvalSettings, vault, emit, log }: ApprovalDeps,
  { id, decision, updatedInput, remember, fromDevice }: MethodParams<'approval.decide'>,
): MethodResult<'approval.decide'> => {
  if (!DECISIONS.includes(decision)) return { ok: false }

  const card = approvals.get(id)
  if (card?.status === 'pending') {
    const { sessionKey, tool } = card
    if (card.noEdit && decision === 'edit') {
      log('approval.edit-refused', sessionKey, { id, tool })
      return { ok: false, message: CARD_REFUSALS.noEdit }
    }
    if (tool === SECRET_REQUEST && decision !== 'decline') {
      log('secret.denied', sessionKey, { reason: 'request-not-answered', tool })
      return { ok: false, message: CARD_REFUSALS.secretRequest }
    }
    if (card.rememberPcOnly && (decision === 'edit' || (remember && fromDevice))) {
      log('secret.denied', sessionKey, { reason: decision === 'edit' ? 'edit' : 'device', tool })
      return { ok: false }
    }
    vault?.settleOffer(id, decision === 'approve' && remember === true && !fromDevice)
  }

  const decided = approvals.decide(id, decision, updatedInput)
  if (!decided) return { ok: false }
  const { sessionKey, status, rule } = decided
  if (remember && decision === 'approve' && rule) {
    approvalSettings.addRule(rule)
    log('approval.rule-added', sessionKey, { rule })
  }
  log('approval.decided', sessionKey, { id, status })
  emit({ type: 'approval.decided', approval: decided })
  return { ok: true }
}

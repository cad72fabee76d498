import type { ApprovalDecision, ApprovalStatus, MethodParams, MethodResult } from '@pelmoria/contract'
import type { Emit, Log } from '../core'
import type { ApprovalSettings } from './approval-settings'
import type { ApprovalStore } from './approval-store'
import { CARD_REFUSALS } from './check/permission-texts'
import type { VaultGate } from './vault/vault-gate'
import { SECRET_REQUEST } from './vault/vault-tools'

type Decided = MethodResult<'approval.decide'>

/**
 * Decides a card that a team room shows too, after asking the room's server. Returns undefined for every other card.
 */
export type DecideInRoom = (
  id: string,
  decision: ApprovalDecision,
  input: unknown,
) => Promise<Decided> | undefined

export interface ApprovalDeps {
  approvals: ApprovalStore
  approvalSettings: ApprovalSettings
  /** Absent while this PC has no vault. */
  vault?: VaultGate
  decideInRoom?: DecideInRoom
  emit: Emit
  log: Log
}

const DECISIONS: readonly string[] = ['approve', 'edit', 'decline']

/**
 * Tells somebody who answers a closed card that it was decided differently, or that the agent no longer waits for it.
 */
const alreadyDecidedText = (status: ApprovalStatus, decision: ApprovalDecision): string | undefined => {
  if (status === 'interrupted') return CARD_REFUSALS.notAwaited
  if (status === 'declined') return decision === 'decline' ? undefined : CARD_REFUSALS.declinedBefore
  return status !== 'pending' && decision === 'decline' ? CARD_REFUSALS.allowedBefore : undefined
}

/** Applies the person's answer to a card, from any window or device. */
export const decideApproval = (
  { approvals, approvalSettings, vault, decideInRoom, emit, log }: ApprovalDeps,
  { id, decision, updatedInput, remember, fromDevice }: MethodParams<'approval.decide'>,
): Decided | Promise<Decided> => {
  if (!DECISIONS.includes(decision)) return { ok: false }

  const card = approvals.get(id)
  if (card?.status === 'pending' && card.noEdit && decision === 'edit') {
    log('approval.edit-refused', card.sessionKey, { id, tool: card.tool })
    return { ok: false, message: CARD_REFUSALS.noEdit }
  }
  // No `await` here: a card outside team rooms must be read and decided in one step, before another answer can come.
  const inRoom = card && decideInRoom?.(id, decision, updatedInput)
  if (inRoom) return inRoom

  if (card?.status === 'pending') {
    const { sessionKey, tool } = card
    if (tool === SECRET_REQUEST && decision !== 'decline') {
      log('secret.denied', sessionKey, { reason: 'request-not-answered', tool })
      return { ok: false, message: CARD_REFUSALS.secretRequest }
    }
    if (card.rememberPcOnly && (decision === 'edit' || (remember && fromDevice))) {
      log('secret.denied', sessionKey, { reason: decision === 'edit' ? 'edit' : 'device', tool })
      return { ok: false }
    }
    // Stores the standing grant that the card offered, if the person accepted it on this PC.
    vault?.closeOffer(id, decision === 'approve' && remember === true && !fromDevice)
  }

  const decided = approvals.decide(id, decision, updatedInput)
  if (!decided) {
    const message = card && alreadyDecidedText(card.status, decision)
    return message ? { ok: false, message } : { ok: false }
  }
  const { sessionKey, status, rule } = decided
  log('approval.decided', sessionKey, { id, status })
  emit({ type: 'approval.decided', approval: decided })
  // At the end, because this throws on a full disk, and the agent already has its answer.
  if (remember && decision === 'approve' && rule) {
    approvalSettings.addRule(rule)
    log('approval.rule-added', sessionKey, { rule })
  }
  return { ok: true }
}

import { APPROVAL_MODES, type ApprovalMethods } from '@pelmoria/contract'
import type { Emit, Handlers, Log } from '../core'
import type { ApprovalSettings } from './approval-settings'
import type { ApprovalStore } from './approval-store'
import { decideApproval } from './decide-approval'
import type { VaultHooks } from './vault/vault-hooks'

export interface ApprovalDeps {
  approvals: ApprovalStore
  approvalSettings: ApprovalSettings
  /** Absent while this PC has no vault. */
  vault?: VaultHooks
  emit: Emit
  log: Log
}

export const approvalMethods = (deps: ApprovalDeps): Handlers<ApprovalMethods> => {
  const { approvalSettings: settings, log } = deps
  return {
    'approval.decide': (answer) => decideApproval(deps, answer),
    'approval.rules': () => {
      const mode = settings.mode()
      return { rules: settings.rules(), auto: mode !== 'ask', mode }
    },
    'approval.setMode': ({ mode }) => {
      // An unknown word would be read back as the loosest mode.
      if (!APPROVAL_MODES.includes(mode)) throw new Error(`unknown approval mode: ${mode}`)
      settings.setMode(mode)
      log('approval.mode', null, { mode })
      return { ok: true }
    },
    'approval.setAuto': ({ auto }) => {
      settings.setMode(auto ? 'auto' : 'ask')
      log('approval.auto', null, { auto })
      return { ok: true }
    },
    'approval.forget': ({ rule }) => {
      if (settings.removeRule(rule)) log('approval.rule-removed', null, { rule })
      return { ok: true }
    },
  }
}

import { APPROVAL_MODES, type ApprovalMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import { type ApprovalDeps, decideApproval } from './decide-approval'

export const approvalMethods = (deps: ApprovalDeps): Handlers<ApprovalMethods> => {
  const { approvalSettings: settings, log } = deps
  return {
    'approval.decide': (answer) => decideApproval(deps, answer),
    'approval.rules': () => {
      const mode = settings.mode()
      return {
        rules: settings.rules(),
        auto: mode !== 'ask',
        mode,
        managersAsk: mode === 'all' && !settings.chosen(),
      }
    },
    'approval.setMode': ({ mode }) => {
      // An unknown stored mode would be read back as the one that asks least.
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

import { APPROVAL_MODES, type ApprovalMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import { type ApprovalDeps, decideApproval } from './decide-approval'

/** Precedes a document in the list of what the person always allows. The others are commands. */
const DOCUMENT = '문서 · '

export const approvalMethods = (deps: ApprovalDeps): Handlers<ApprovalMethods> => {
  const { approvalSettings: settings, log } = deps
  return {
    'approval.decide': (answer) => decideApproval(deps, answer),
    'approval.rules': () => {
      const mode = settings.mode()
      return {
        rules: [...settings.rules(), ...settings.documents.allowed().map((file) => DOCUMENT + file)],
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
      const isForgotten = rule.startsWith(DOCUMENT)
        ? settings.documents.forget(rule.slice(DOCUMENT.length))
        : settings.removeRule(rule)
      if (isForgotten) log('approval.rule-removed', null, { rule })
      return { ok: true }
    },
  }
}

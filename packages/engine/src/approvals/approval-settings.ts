import { APPROVAL_MODES, type ApprovalMode } from '@pelmoria/contract'
import type { Settings } from '../core'
import { UnwatchedDocuments } from './unwatched-documents'

/** The approval mode, and what the person chose to allow always. */
export class ApprovalSettings {
  readonly documents: UnwatchedDocuments

  constructor(private readonly settings: Settings) {
    this.documents = new UnwatchedDocuments(settings)
  }

  mode(): ApprovalMode {
    // Older versions stored "approval.auto" instead. Its value "0" meant that agents ask.
    return this.chosen() ?? (this.settings.get('approval.auto') === '0' ? 'ask' : 'all')
  }

  /** The mode that the person has chosen; undefined if they never chose one. */
  chosen(): ApprovalMode | undefined {
    const stored = this.settings.get('approval.mode')
    return APPROVAL_MODES.find((mode) => mode === stored)
  }

  setMode(mode: ApprovalMode): void {
    this.settings.set('approval.mode', mode)
  }

  rules(): string[] {
    const stored = this.settings.getJson('approval.rules')
    return Array.isArray(stored) ? stored.filter((rule) => typeof rule === 'string') : []
  }

  addRule(rule: string): void {
    this.store([...new Set([...this.rules(), rule])].sort())
  }

  /** Returns false if there is no such rule. */
  removeRule(rule: string): boolean {
    const rules = this.rules()
    if (!rules.includes(rule)) return false
    this.store(rules.filter((one) => one !== rule))
    return true
  }

  private store(rules: string[]): void {
    this.settings.set('approval.rules', JSON.stringify(rules))
  }
}

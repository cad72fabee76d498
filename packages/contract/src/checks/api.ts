import type { ChatMessage } from '../sessions'
import type { AutomationDraft, AutomationFields } from './automation'
import type { ChecksView } from './checks-view'

export interface CheckMethods {
  'checks.list': (p: object) => ChecksView
  'checks.toggle': (p: { id: string; enabled: boolean }) => ChecksView
  /** Returns once the run has begun. */
  'checks.runNow': (p: { id: string }) => { ok: true }
  'checks.setBriefingAt': (p: { at: string }) => ChecksView
  'automations.draft': (p: { text: string }) => AutomationDraft
  'automations.save': (p: AutomationFields) => ChecksView
  'automations.remove': (p: { id: string }) => ChecksView
}

export interface CheckEvents {
  /**
   * The list of checks, a switch, the briefing time or the state of a run has changed. The list also depends on the
   * installed apps.
   */
  'checks.changed': object
  /** A card was posted to the assistant's conversation. */
  'check.posted': { checkId: string; message: ChatMessage }
}

import type { DecisionsView, Snooze } from './decisions'

/** A change that cannot be made answers `ok: false`; none of these fails for bad input. */
export interface DecisionMethods {
  'nudge.list': (p: object) => DecisionsView
  /** Without `until` the snooze ends. */
  'nudge.snooze': (p: { id: string; until?: Snooze | null }) => { ok: boolean }
  /** Sets an approval aside, or brings it back. */
  'nudge.dismiss': (p: { id: string; on: boolean }) => { ok: boolean }
}

export interface DecisionEvents {
  /** An approval was snoozed, set aside or brought back. */
  'nudge.changed': object
}

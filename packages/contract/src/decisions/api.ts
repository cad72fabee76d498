import type { DecisionsView, Snooze } from './decisions'

/** A change that is not possible returns `ok: false`. None of these methods throws for bad input. */
export interface DecisionMethods {
  'nudge.list': (p: object) => DecisionsView
  /** Without `until` the snooze ends. */
  'nudge.snooze': (p: { id: string; until?: Snooze | null }) => { ok: boolean }
  /** Dismisses an approval, or restores it. */
  'nudge.dismiss': (p: { id: string; on: boolean }) => { ok: boolean }
}

export interface DecisionEvents {
  /** An approval was snoozed, dismissed or restored. */
  'nudge.changed': object
}

import type { Approval } from '../approvals/approval'

/** How long a decision can be snoozed: until this evening, the next morning or the next Monday. */
export const SNOOZES = ['evening', 'morning', 'week'] as const
export type Snooze = (typeof SNOOZES)[number]

/** The tool of the cards with which a project manager asks the person. */
export const PM_ASK_TOOL = 'pelmoria_pm_ask'

/** An approval that waits for the person. */
export interface DecisionItem {
  approval: Approval
  askedAt: number
  /** The conversation's title, and what the approval asks. */
  where: { title: string; what: string }
  /** Null when the approval is not snoozed, or the time is over. */
  snoozedUntil: number | null
  dismissedAt: number | null
  /** The approval has waited for more than three days, and is neither snoozed nor dismissed. */
  old: boolean
}

/** A project manager's conversation and its brief. */
export interface PmSeatBrief {
  sessionKey: string
  title: string
  done: string | null
  next: string | null
}

export interface DecisionGroup {
  kind: 'zun' | 'room' | 'project' | 'other'
  projectId: string | null
  name: string
  /** Only for a project whose manager runs on this PC. */
  pm: PmSeatBrief | null
  /** Oldest first. */
  items: DecisionItem[]
}

/** Everything that waits for the person, grouped by where it was asked. */
export interface DecisionsView {
  groups: DecisionGroup[]
  /** The number of items that are neither snoozed nor dismissed. */
  open: number
  /** The snooze choices that are possible now. */
  snooze: Snooze[]
  at: number
}

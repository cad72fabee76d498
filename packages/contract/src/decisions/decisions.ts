import type { Approval } from '../approvals/approval'

/** Until when a decision can be put off: this evening, the next morning, the next Monday. */
export const SNOOZES = ['evening', 'morning', 'week'] as const
export type Snooze = (typeof SNOOZES)[number]

/** The tool of the cards with which a project manager asks the person. */
export const PM_ASK_TOOL = 'pelmoria_pm_ask'

/** An approval that waits for the person. */
export interface DecisionItem {
  approval: Approval
  askedAt: number
  /** Where it waits, and what it asks. */
  where: { title: string; what: string }
  /** Null once the time has passed. */
  snoozedUntil: number | null
  /** When it was set aside. */
  dismissedAt: number | null
  /** Open, and waiting for more than three days. */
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

/** Everything that waits for the person, by place. */
export interface DecisionsView {
  groups: DecisionGroup[]
  /** How many items are neither snoozed nor set aside. */
  open: number
  /** The choices that give a time now. */
  snooze: Snooze[]
  at: number
}

import type { ApprovalMethods } from './api'

/** What a card lets the person choose. */
export const DECISIONS = ['approve', 'decline', 'always', 'edit'] as const
export type CardDecision = (typeof DECISIONS)[number]

/** The engine call of a choice: "always" is an approval to remember, "edit" brings the new input. */
export const decideParams = (
  id: string,
  decision: CardDecision,
  updatedInput?: unknown,
): Parameters<ApprovalMethods['approval.decide']>[0] => {
  switch (decision) {
    case 'always':
      return { id, decision: 'approve', remember: true }
    case 'edit':
      return { id, decision, updatedInput }
    default:
      return { id, decision }
  }
}

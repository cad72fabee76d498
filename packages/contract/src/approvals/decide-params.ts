import type { ApprovalMethods } from './api'

/** The choices on an approval card. */
export const DECISIONS = ['approve', 'decline', 'always', 'edit'] as const
export type CardDecision = (typeof DECISIONS)[number]

/** The params of "approval.decide" for a choice: "always" approves and remembers, "edit" sends the new input. */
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

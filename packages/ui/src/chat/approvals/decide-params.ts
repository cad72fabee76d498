import type { MethodParams } from '@pelmoria/contract'

/** What a card lets the person choose. */
export type CardDecision = 'approve' | 'edit' | 'always' | 'decline'

/** The engine call of a choice: "always" is an approval to remember, "edit" brings the new input. */
export const decideParams = (
  id: string,
  decision: CardDecision,
  updatedInput?: unknown,
): MethodParams<'approval.decide'> => {
  switch (decision) {
    case 'always':
      return { id, decision: 'approve', remember: true }
    case 'edit':
      return { id, decision, updatedInput }
    default:
      return { id, decision }
  }
}

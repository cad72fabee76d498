import type { Approval } from '@pelmoria/contract'
import type { CardDecision } from './decide-params'

export type CardProps = {
  approval: Approval
  onDecide: (decision: CardDecision, updatedInput?: unknown) => void
  /** The page runs in the desktop application of the PC that asks. */
  atPc: boolean
}

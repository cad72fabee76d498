import type { Approval, CardDecision } from '@pelmoria/contract'
import { useState } from 'react'
import { ApprovalCard, type OnRefused, useDecision } from '../../chat'
import { useTimeout } from '../../kit'

/**
 * A waiting approval is normally also posted to the room. If it has not appeared there after this time, it gets a card
 * of its own.
 */
const COPY_MS = 5000

export type OnLocal = (
  id: string,
  decision: CardDecision,
  updatedInput?: unknown,
) => Promise<{ message?: string }>
type Props = { approval: Approval; onLocal: OnLocal; onRefused: OnRefused }

/** The full approval card, for an approval that waits on this PC. */
export const LocalCard = ({ approval, onLocal, onRefused }: Props) => {
  const send = useDecision(onRefused)
  return (
    <ApprovalCard
      key={approval.id}
      approval={approval}
      atPc={false}
      onDecide={(decision, input) => send(() => onLocal(approval.id, decision, input))}
    />
  )
}

/**
 * An approval that still has no copy in the room after `COPY_MS`, such as one that a background command requests after
 * the AI has answered.
 */
export const UncopiedCard = (props: Props) => {
  const [shown, setShown] = useState(false)
  useTimeout(() => setShown(true), COPY_MS)
  return (
    shown && (
      <div className="pt-4">
        <LocalCard {...props} />
      </div>
    )
  )
}

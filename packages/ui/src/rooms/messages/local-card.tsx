import type { Approval, CardDecision } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { ApprovalCard, type OnRefused, useDecision } from '../../chat'

/** A card's copy in the room may be on its way for so long. */
const COPY_MS = 5000

export type OnLocal = (
  id: string,
  decision: CardDecision,
  updatedInput?: unknown,
) => Promise<{ message?: string }>
type Props = { approval: Approval; onLocal: OnLocal; onRefused: OnRefused }

/** The whole card of an approval that waits on this PC. */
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

/** The room gets no copy of what its AI asks for after the answer, such as for a command in the background. */
export const UncopiedCard = (props: Props) => {
  const [shown, setShown] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setShown(true), COPY_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    shown && (
      <div className="pt-4">
        <LocalCard {...props} />
      </div>
    )
  )
}

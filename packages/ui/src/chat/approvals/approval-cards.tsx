import type { EngineClient } from '@pelmoria/contract'
import type { RefObject } from 'react'
import { useArrivals, useDoubleClickGuard } from '../../kit'
import type { ChatState } from '../chat-state'
import { ArrivingCard } from './arriving-card'
import { ChatApproval } from './chat-approval'

type Props = {
  client: EngineClient
  state: ChatState
  atPc: boolean
  onRefused: (message: string | null) => void
  /** Gets the focus when a card goes away with it. */
  fallbackFocus: RefObject<HTMLElement | null>
}

/** All that waits for the person's consent or answer in the open conversation. */
export const ApprovalCards = ({
  client,
  state: { approvals, loaded },
  atPc,
  onRefused,
  fallbackFocus,
}: Props) => {
  const step = useArrivals(
    approvals.map(({ id }) => id),
    { loaded },
  )
  const guard = useDoubleClickGuard()
  return approvals.map((approval) => (
    <ArrivingCard
      key={approval.id}
      step={step(approval.id)}
      fallbackFocus={fallbackFocus}
      onClickCapture={guard}
    >
      <ChatApproval client={client} approval={approval} atPc={atPc} onRefused={onRefused} />
    </ArrivingCard>
  ))
}

import { useContext } from 'react'
import { UiCard } from '../cards/ui-card'
import type { BlockProps } from './block'
import { FollowUpContext } from './follow-up-context'

/** A card that the agent shows before its answer. */
export const CardMessage = ({ message }: BlockProps) => {
  const followUp = useContext(FollowUpContext)
  return message.meta?.ui && <UiCard card={message.meta.ui} onFollowUp={followUp} />
}

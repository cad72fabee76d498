import { useContext } from 'react'
import { draftKeyOf, uiCardsOf } from '../../unsaved'
import { AppHostContext } from '../app-views/app-host-context'
import { UiCard } from '../cards/ui-card'
import type { BlockProps } from './block'
import { FollowUpContext } from './follow-up-context'

/** A card that the agent shows before its answer. */
export const CardMessage = ({ message }: BlockProps) => {
  const followUp = useContext(FollowUpContext)
  const host = useContext(AppHostContext)
  const conversation = host ? draftKeyOf(host.client, host.sessionKey) : ''
  const place = `${uiCardsOf(conversation)}:${message.id}`
  return message.meta?.ui && <UiCard card={message.meta.ui} place={place} onFollowUp={followUp} />
}

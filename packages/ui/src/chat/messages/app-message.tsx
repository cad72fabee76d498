import { useContext } from 'react'
import { AppFrame } from '../app-views/app-frame'
import { OpenLinkContext } from '../markdown/open-link'
import type { BlockProps } from './block'
import { FollowUpContext } from './follow-up-context'

/** The result of a tool whose server provides a view for it. */
export const AppMessage = ({ message }: BlockProps) => {
  const followUp = useContext(FollowUpContext)
  const openLink = useContext(OpenLinkContext)
  const app = message.meta?.app
  return app && <AppFrame card={app} onFollowUp={followUp} onOpenLink={openLink ?? undefined} />
}

import type { EngineClient } from '@pelmoria/contract'
import { type ReactNode, useMemo } from 'react'
import { AppHostContext } from '../app-views/app-host-context'
import { AttachmentContext } from './attachment-context'
import { FollowUpContext } from './follow-up-context'
import { type OpenSession, OpenSessionContext } from './open-session-context'

type Props = {
  client: EngineClient
  /** Null until it is known. */
  sessionKey: string | null
  followUp: (text: string) => void
  openSession?: OpenSession
  children: ReactNode
}

/** Gives the messages of an open conversation what they can reach beyond themselves. */
export const MessageSurroundings = ({ client, sessionKey, followUp, openSession, children }: Props) => {
  const appHost = useMemo(() => (sessionKey === null ? null : { client, sessionKey }), [client, sessionKey])
  return (
    <AttachmentContext value={client}>
      <AppHostContext value={appHost}>
        <FollowUpContext value={followUp}>
          <OpenSessionContext value={openSession}>{children}</OpenSessionContext>
        </FollowUpContext>
      </AppHostContext>
    </AttachmentContext>
  )
}

import type { EngineClient } from '@pelmoria/contract'
import { type ReactNode, useMemo } from 'react'
import { AppHostContext } from '../app-views/app-host-context'
import { RunCodeContext } from '../markdown/run-button'
import { ChatMediaContext, chatMediaLoader } from '../media/chat-media-loader'
import { AttachmentContext } from './attachment-context'
import { FollowUpContext } from './follow-up-context'
import { type OpenSession, OpenSessionContext } from './open-session-context'

type Props = {
  client: EngineClient
  /** Null until it is known. */
  sessionKey: string | null
  /** True in the application on this PC. Other devices cannot run code blocks. */
  canRun?: boolean
  followUp: (text: string) => void
  openSession?: OpenSession
  children: ReactNode
}

/** Gives the messages of an open conversation access to the engine, the message box and the terminal. */
export const MessageSurroundings = ({
  client,
  sessionKey,
  canRun,
  followUp,
  openSession,
  children,
}: Props) => {
  const appHost = useMemo(() => (sessionKey === null ? null : { client, sessionKey }), [client, sessionKey])
  // After a restored connection the new client has the same `call`, so loaded media stay.
  const { call } = client
  const loadMedia = useMemo(
    () => (sessionKey === null ? null : chatMediaLoader({ call }, sessionKey)),
    [call, sessionKey],
  )
  const runCode = useMemo(() => {
    if (!canRun || sessionKey === null) return null
    // If the shell cannot start, the terminal itself shows why.
    return (code: string) => client.call('terminal.run', { sessionKey, code }).catch(() => {})
  }, [client, sessionKey, canRun])
  return (
    <AttachmentContext value={client}>
      <AppHostContext value={appHost}>
        <FollowUpContext value={followUp}>
          <OpenSessionContext value={openSession}>
            <RunCodeContext value={runCode}>
              <ChatMediaContext value={loadMedia}>{children}</ChatMediaContext>
            </RunCodeContext>
          </OpenSessionContext>
        </FollowUpContext>
      </AppHostContext>
    </AttachmentContext>
  )
}

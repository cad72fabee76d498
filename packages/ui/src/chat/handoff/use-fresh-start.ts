import type { ChatMessage, EngineClient, SessionView } from '@pelmoria/contract'
import { useState } from 'react'
import { useChange } from '../../client/use-change'
import { useMounted } from '../../client/use-mounted'
import { UI } from '../../texts'
import { setFirstDraft } from '../composer/drafts'
import type { OpenSession } from '../messages/open-session-context'

const MAX_QUOTE_LENGTH = 1500

export interface FreshStartOptions {
  client: EngineClient
  view: SessionView
  messages: readonly ChatMessage[]
  onOpenSession?: OpenSession
}

/** The ways to continue a long conversation in a new one, and whether the latest attempt failed. */
export const useFreshStart = ({ client, view, messages, onOpenSession }: FreshStartOptions) => {
  const [failed, setFailed] = useState(false)
  const [handoffFailed, setHandoffFailed] = useState(false)
  const { key, projectId, provider } = view

  // Creating a conversation on another PC can take seconds. A second press is ignored, and a person who has gone
  // elsewhere stays there.
  const { change } = useChange((problem) => setFailed(problem !== null))
  const isHere = useMounted()

  const continueFresh = (open: OpenSession, projectId: string) =>
    change(async () => {
      const { session } = await client.call('session.create', { projectId })
      // Not awaited: the menu of AIs shows whether it worked, and the first message waits for it.
      if (provider && provider.id !== 'claude')
        client.call('session.setProvider', { key: session.key, provider: provider.id }).catch(() => {})
      setFirstDraft(
        client,
        session.key,
        UI.contextSeed(latestText(messages, 'user'), latestText(messages, 'assistant')),
      )
      if (isHere.current) open(session.key)
    })
  const answerHandoff = (action: 'now' | 'skip') => {
    setHandoffFailed(false)
    client.call('session.handoff', { key, action }).catch(() => setHandoffFailed(true))
  }

  return {
    failed,
    handoffFailed,
    onHandoff: answerHandoff,
    onOpen: onOpenSession,
    onContinue: onOpenSession && projectId ? () => continueFresh(onOpenSession, projectId) : undefined,
  }
}

/** The latest text of the person or the agent, cut off if it is long. */
const latestText = (messages: readonly ChatMessage[], role: ChatMessage['role']): string => {
  const text = messages.findLast((message) => message.role === role && !message.meta?.kind)?.text ?? ''
  return text.length > MAX_QUOTE_LENGTH ? `${text.slice(0, MAX_QUOTE_LENGTH)}…` : text
}

import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { UI } from '../texts'
import { type ChatTarget, interrupt, sendMessage } from './chat-target'
import type { OutgoingMessage } from './composer/composer'

/** What the composer does in a conversation, and the latest problem there. */
export const useChatActions = (client: EngineClient, target: ChatTarget) => {
  const [problem, setProblem] = useState<string | null>(null)

  const send = async (message: OutgoingMessage) => {
    setProblem(null)
    try {
      const { files } = await sendMessage(client, target, message)
      // An engine from before there were files says nothing of them.
      if (files === undefined && (message.files || message.uploads)) setProblem(UI.filesDropped)
      return true
    } catch (error) {
      setProblem(error instanceof Error ? error.message : String(error))
      return false
    }
  }
  // Whether the agent stops shows by itself.
  const stop = () => void interrupt(client, target, {}).catch(() => {})
  const takeBack = () =>
    interrupt(client, target, { takeBack: true }).then(
      ({ taken = [] }) => taken,
      () => [],
    )
  return { send, stop, takeBack, problem, setProblem }
}

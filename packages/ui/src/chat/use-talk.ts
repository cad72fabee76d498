import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { type ChatTarget, interrupt, sendMessage } from './chat-target'
import type { OutgoingMessage } from './composer/composer'

/** What the composer does in a conversation, and a note about what went wrong. */
export const useTalk = (client: EngineClient, target: ChatTarget) => {
  const [sendNote, setSendNote] = useState<string | null>(null)

  const send = async ({ text, now }: OutgoingMessage) => {
    setSendNote(null)
    try {
      await sendMessage(client, target, now ? { text, now } : { text })
      return true
    } catch (error) {
      setSendNote(error instanceof Error ? error.message : String(error))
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
  return { send, stop, takeBack, sendNote }
}

import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { olderPc } from '../client/older-pc'
import { editorContextOf, pickStore, withPicked } from '../picked'
import { UI } from '../texts'
import type { ChatState } from './chat-state'
import { type ChatTarget, interrupt, sendMessage } from './chat-target'
import type { OutgoingMessage } from './composer/composer'
import { SLOW_MS } from './slow-line'

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** The person's actions in a conversation, and the latest problem. */
export const useChatActions = (client: EngineClient, target: ChatTarget, { key }: Pick<ChatState, 'key'>) => {
  const [problem, setProblem] = useState<string | null>(null)
  /** The number of messages that are still being sent after `SLOW_MS`. */
  const [slowSends, setSlowSends] = useState(0)

  const send = async (message: OutgoingMessage) => {
    setProblem(null)
    const picked = key === null ? [] : pickStore.take(key)
    const whole = withPicked(message, picked, editorContextOf(pickStore.state(), key))
    let isSlow = false
    const slow = setTimeout(() => {
      isSlow = true
      setSlowSends((count) => count + 1)
    }, SLOW_MS)
    try {
      const { files } = await sendMessage(client, target, whole)
      // An older engine that drops files does not mention them in its answer.
      if (files === undefined && (message.files || message.uploads)) setProblem(UI.filesDropped)
      return true
    } catch (error) {
      setProblem(messageOf(error))
      if (key !== null) pickStore.restore(key, picked)
      return false
    } finally {
      clearTimeout(slow)
      if (isSlow) setSlowSends((count) => count - 1)
    }
  }
  /** Reports failures: the chat itself shows whether the agent stops, but not that the request was lost. */
  const interruptWith = async (how: { takeBack?: true }): Promise<string[]> => {
    setProblem(null)
    try {
      return (await interrupt(client, target, how)).taken ?? []
    } catch (error) {
      setProblem(messageOf(error))
      return []
    }
  }
  const stop = () => void interruptWith({})
  const takeBack = () => interruptWith({ takeBack: true })
  const startOver = async () => {
    setProblem(null)
    try {
      const { ok } = await client.call('zun.new', {})
      if (!ok) setProblem(UI.zunNewBusy)
    } catch (error) {
      setProblem(olderPc(error) ? UI.zunNewOld : messageOf(error))
    }
  }
  return { send, stop, takeBack, startOver, problem, setProblem, sending: slowSends > 0 }
}

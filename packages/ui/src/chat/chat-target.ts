import {
  type ChatMessage,
  type ConversationHistory,
  type EngineClient,
  isKeyOf,
  type MethodParams,
} from '@pelmoria/contract'

/** The conversation that a chat shows: the assistant's, whose key its first history tells, or a project's. */
export type ChatTarget = { kind: 'zun' } | { kind: 'session'; key: string }

/** Two targets with the same identity are the same conversation. */
export const identityOf = (target: ChatTarget) => (target.kind === 'zun' ? 'zun' : target.key)

/** Whether the session `key` can be the target's, as far as the target alone tells. */
export const mayBe = (target: ChatTarget, key: string) =>
  target.kind === 'zun' ? isKeyOf('zun', key) : key === target.key

/** The newest messages, or those that stand before one. */
export const loadHistory = (
  client: EngineClient,
  target: ChatTarget,
  range: { before?: string } = {},
): Promise<ConversationHistory> =>
  target.kind === 'zun'
    ? client.call('zun.history', range)
    : client.call('session.history', { key: target.key, ...range })

export const sendMessage = (client: EngineClient, target: ChatTarget, message: MethodParams<'zun.send'>) =>
  target.kind === 'zun'
    ? client.call('zun.send', message)
    : client.call('session.send', { key: target.key, ...message })

/** A message as it was sent, and the id of the one before it: null for the first, undefined where that is not known. */
export interface Sent {
  text: string
  last: string | null | undefined
}

const placeOf = (messages: readonly ChatMessage[], { text: sent, last }: Sent): number => {
  const from = last === null ? 0 : messages.findIndex(({ id }) => id === last)
  // An older one may have the same words.
  return messages.findIndex(
    ({ id, role, text }, at) => from >= 0 && at >= from && id !== last && role === 'user' && text === sent,
  )
}

/** Whether a message stands in the conversation, though the answer to its send was lost. */
export const hasArrived = async (client: EngineClient, target: ChatTarget, sent: Sent): Promise<boolean> =>
  placeOf((await loadHistory(client, target)).messages, sent) >= 0

/** Whether the person reads an answer to it, so that the same words again are meant for that. */
export const isAnswered = (messages: readonly ChatMessage[], sent: Sent): boolean => {
  const at = placeOf(messages, sent)
  return at >= 0 && messages.slice(at).some(({ role }) => role === 'assistant')
}

export const interrupt = (client: EngineClient, target: ChatTarget, how: { takeBack?: true }) =>
  target.kind === 'zun'
    ? client.call('turn.interrupt', how)
    : client.call('session.interrupt', { key: target.key, ...how })

import { type ConversationHistory, type EngineClient, isKeyOf, type MethodParams } from '@pelmoria/contract'

/** The conversation that a chat shows: the assistant's, whose key comes with its first history, or a project's. */
export type ChatTarget = { kind: 'zun' } | { kind: 'session'; key: string }

/** Two targets with the same identity are the same conversation. */
export const identityOf = (target: ChatTarget) => (target.kind === 'zun' ? 'zun' : target.key)

/** Whether the session `key` can belong to the target. The assistant's exact key is not known here. */
export const mayHaveKey = (target: ChatTarget, key: string) =>
  target.kind === 'zun' ? isKeyOf('zun', key) : key === target.key

/** Loads the newest messages, or those before a given one. */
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

export const interrupt = (client: EngineClient, target: ChatTarget, how: { takeBack?: true }) =>
  target.kind === 'zun'
    ? client.call('turn.interrupt', how)
    : client.call('session.interrupt', { key: target.key, ...how })

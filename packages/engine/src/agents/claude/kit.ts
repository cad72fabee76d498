import type { Options, Query, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk/core'
import { fields } from '@pelmoria/contract'
import { claudeTexts } from './texts'

export type KitOptions = Options
export type KitQuery = Query
export type UserMessage = SDKUserMessage

/** Starts one agent conversation of the kit. */
export type StartQuery = (conversation: {
  prompt: AsyncIterable<UserMessage>
  options: Options
}) => Promise<Query>

/** Loading takes longer than the engine's own start, so it waits for the first use or for an idle moment before it. */
export const loadKit = () => import('@anthropic-ai/claude-agent-sdk/core')

export const startQuery = async (conversation: {
  /** All that is said, or the one thing. */
  prompt: AsyncIterable<UserMessage> | string
  options: Options
}): Promise<Query> => (await loadKit()).query(conversation)

/**
 * What the program wrote down of a sub-agent of a conversation. It keeps that by the folder that the agent was in last,
 * which may have been a git worktree that is gone.
 */
export const readSubagent = async (conversationId: string, id: string): Promise<unknown> => {
  // Only the whole kit has it, and that takes much longer to load.
  const { getSubagentMessages } = await import('@anthropic-ai/claude-agent-sdk')
  return getSubagentMessages(conversationId, id)
}

/** Ends a conversation that may still be starting, or may never have started. */
export const endConversation = (conversation: Promise<Query>): Promise<void> =>
  conversation.then(
    (query) => query.close(),
    () => {},
  )

/** A request that the kit passes on but has no method for; its types leave the operation out. */
export const controlRequest = async (
  query: Query,
  request: { subtype: string; [name: string]: unknown },
): Promise<unknown> => {
  const raw = query as { request?: (request: object) => Promise<unknown> }
  if (typeof raw.request !== 'function') throw new Error(claudeTexts.noAppViews)
  return fields(await raw.request(request)).response
}

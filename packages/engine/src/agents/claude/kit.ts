import type { Options, Query, SDKUserMessage, Settings } from '@anthropic-ai/claude-agent-sdk/core'
import { fields } from '@pelmoria/contract'
import { ownFolder, transcriptDays } from './own-settings'
import { claudeTexts } from './texts'

export type KitOptions = Omit<Options, 'settings'> & { settings?: Settings }
export type KitQuery = Query
export type UserMessage = SDKUserMessage

/** Starts an agent conversation of the SDK. */
export type StartQuery = (conversation: {
  prompt: AsyncIterable<UserMessage>
  options: KitOptions
}) => Promise<Query>

/**
 * Loads the SDK, which takes longer than the engine's own start. So it is loaded on first use or in an idle moment
 * before.
 */
export const loadSdk = () => import('@anthropic-ai/claude-agent-sdk/core')

/**
 * While it runs, the program deletes old records of all projects. A project's settings could shorten the retention
 * period, even without the person's consent, so where they are read the person's own period goes along. Elsewhere the
 * program reads the person's period itself, and deletes nothing if it cannot.
 */
export const withOwnRetention = (options: KitOptions): KitOptions => {
  const readsProject = options.settingSources?.some((source) => source !== 'user') ?? true
  if (!readsProject) return options
  const cleanupPeriodDays = transcriptDays(ownFolder(options.env ?? process.env))
  return { ...options, settings: { ...options.settings, cleanupPeriodDays } }
}

/** Starts the Claude program. */
export const startQuery = async ({
  prompt,
  options,
}: {
  /** A stream of messages, or a single prompt. */
  prompt: AsyncIterable<UserMessage> | string
  options: KitOptions
}): Promise<Query> => (await loadSdk()).query({ prompt, options: withOwnRetention(options) })

/**
 * Reads the program's record of a sub-agent. The program stores it under the folder in which the agent last worked,
 * which may be a deleted git worktree. So no folder is given here.
 */
export const readSubagent = async (conversationId: string, id: string): Promise<unknown> => {
  // Only the full SDK has this function, and it takes much longer to load.
  const { getSubagentMessages } = await import('@anthropic-ai/claude-agent-sdk')
  return getSubagentMessages(conversationId, id)
}

/** Ends a conversation, even if it is still starting or has failed to start. */
export const endConversation = (conversation: Promise<Query>): Promise<void> =>
  conversation.then(
    (query) => query.close(),
    () => {},
  )

/** Sends a request for which the SDK has no method. Its `request` is missing in the SDK's types. */
export const controlRequest = async (
  query: Query,
  request: { subtype: string; [name: string]: unknown },
): Promise<unknown> => {
  const raw = query as { request?: (request: object) => Promise<unknown> }
  if (typeof raw.request !== 'function') throw new Error(claudeTexts.noAppViews)
  return fields(await raw.request(request)).response
}

// Work that an agent does outside turns, such as reporting on a background task.
import type { ChatMessage, EndedTurnStatus } from '@pelmoria/contract'
import { guarded } from '../guarded'
import type { SessionState } from '../state/session-state'
import { sharedTag } from './work-tag'

/**
 * The tag of the automation or other sender for whom the agent has worked in the background since its last turn or
 * report. Null for the person, or if there were several senders.
 */
export const ownWorkTag = (session: SessionState): string | null => {
  const { key, liveChild, ownTurnEndedAt, deps } = session
  const { lastTag } = session.historyState
  const { turns, background } = deps.tables
  if (liveChild === null) return lastTag
  const since = Math.max(turns.latestEnd(key), ownTurnEndedAt)
  return sharedTag(background.tagsSince(key, liveChild, since), lastTag)
}

/**
 * Tells whoever asked for background work, such as an automation, how it ended. The answer is the message that was
 * posted in the conversation.
 */
export const reportToSender = (
  session: SessionState,
  tag: string | null,
  status: EndedTurnStatus,
  { id: turnId, text: answer }: ChatMessage,
): void => {
  const end = { tag, status, answer, turnId, network: session.origin }
  guarded(session, 'told-later', () => session.deps.backgroundReported?.(session.conversation, end))
}

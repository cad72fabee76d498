// Work that an agent does outside turns, such as reporting on a background task.
import type { ChatMessage, EndedTurnStatus } from '@pelmoria/contract'
import { guarded } from '../guarded'
import type { SessionState } from '../state/session-state'
import { sharedTag } from './work-tag'

/**
 * The tag of whatever asked for the background work that has run in the child since its last turn or report, such as an
 * automation; null if there were several.
 */
export const ownWorkTag = (session: SessionState): string | null => {
  const { key, liveChild, ownTurnEndedAt, deps } = session
  const { lastTag } = session.historyState
  const { turns, background } = deps.tables
  if (liveChild === null) return lastTag
  const since = Math.max(turns.latestEnd(key), ownTurnEndedAt)
  return sharedTag(background.tagsSince(key, liveChild, since), lastTag)
}

/** Reports the end of background work to the sender who had asked for it, with the message that the person got. */
export const reportToSender = (
  session: SessionState,
  tag: string | null,
  status: EndedTurnStatus,
  { id: turnId, text: answer }: ChatMessage,
): void => {
  const end = { tag, status, answer, turnId, network: session.origin }
  guarded(session, 'told-later', () => session.deps.backgroundReported?.(session.conversation, end))
}

/*
 * Requests a coordinator's threads through `useAnswer`, passing null instead of a request while
 * disabled or without a key. The event filter accepts any removal, and changes to the coordinator
 * itself or to a conversation whose `threadOf` names it.
 */
import type { EngineClient, ThreadView } from '@pelmoria/contract'
import { useAnswer } from '../client/use-answer'

/** The threads of a coordinator, kept current. Empty while not `enabled`. */
export const useThreads = (client: EngineClient, key: string | null, enabled: boolean): ThreadView[] => {
  const { answer } = useAnswer(
    client,
    'session.threads',
    enabled && key !== null ? { key } : null,
    (event) =>
      event.type === 'session.removed' ||
      (event.type === 'session.changed' &&
        [event.session.key, event.session.threadOf?.key].includes(key ?? '')),
  )
  // Without an answer the result is an empty list, so callers need no loading case.
  return answer?.threads ?? []
}

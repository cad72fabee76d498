import type { EngineClient, SessionView } from '@pelmoria/contract'
import { useFollowedState } from '../client/use-followed-state'

/**
 * The view of a project conversation, kept current; null while it is unknown and for the assistant. After a restored
 * connection the old view stays until the new one is loaded: if its controls disappeared, the cards would move under
 * the person's finger.
 */
export const useSessionView = (
  client: EngineClient,
  sessionKey: string | undefined,
  projectId: string | undefined,
): SessionView | null => {
  const isOurs = (session: SessionView) => session.key === sessionKey
  const [view] = useFollowedState<SessionView | null>(client, projectId && sessionKey ? sessionKey : null, {
    known: null,
    ask: async () => {
      const { sessions } = await client.call('session.list', { projectId: projectId ?? '', only: sessionKey })
      return sessions.find(isOurs) ?? null
    },
    apply: (now, event) => (event.type === 'session.changed' && isOurs(event.session) ? event.session : now),
  })
  return view
}

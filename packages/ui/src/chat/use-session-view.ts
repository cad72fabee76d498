import type { EngineClient, SessionView } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

/** The view of a project conversation, kept current; null while it is unknown and for the assistant. */
export const useSessionView = (
  client: EngineClient,
  sessionKey: string | undefined,
  projectId: string | undefined,
): SessionView | null => {
  const [view, setView] = useState<SessionView | null>(null)

  useEffect(() => {
    if (!sessionKey || !projectId) return
    let live = true
    const isOurs = (session: SessionView) => session.key === sessionKey
    const stop = client.onEvent((event) => {
      if (event.type === 'session.changed' && isOurs(event.session)) setView(event.session)
    })
    client.call('session.list', { projectId }).then(
      ({ sessions }) => {
        // What an event brought meanwhile is newer.
        if (live) setView((now) => now ?? sessions.find(isOurs) ?? null)
      },
      () => {}, // The next change of the conversation brings its view.
    )
    return () => {
      live = false
      stop()
      setView(null)
    }
  }, [client, sessionKey, projectId])

  return view?.key === sessionKey ? view : null
}

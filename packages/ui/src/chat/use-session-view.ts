import type { EngineClient, SessionView } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

/**
 * The view of a project conversation, kept current; null while it is unknown and for the assistant. After a mended line
 * the known one stays until it is read again: without its controls the cards would move under the finger.
 */
export const useSessionView = (
  client: EngineClient,
  sessionKey: string | undefined,
  projectId: string | undefined,
): SessionView | null => {
  const [view, setView] = useState<SessionView | null>(null)

  useEffect(() => {
    if (!sessionKey || !projectId) return
    let live = true
    let told = false
    const isOurs = (session: SessionView) => session.key === sessionKey
    const stop = client.onEvent((event) => {
      if (event.type !== 'session.changed' || !isOurs(event.session)) return
      told = true
      setView(event.session)
    })
    client.call('session.list', { projectId }).then(
      ({ sessions }) => {
        // What an event brought meanwhile is newer.
        if (live && !told) setView(sessions.find(isOurs) ?? null)
      },
      () => {}, // The next change of the conversation brings its view.
    )
    return () => {
      live = false
      stop()
    }
  }, [client, sessionKey, projectId])

  return view?.key === sessionKey ? view : null
}

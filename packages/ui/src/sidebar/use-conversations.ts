import type { EngineClient } from '@pelmoria/contract'
import { useCallback, useEffect, useRef, useState } from 'react'
import { type Conversations, withAnswer, withoutSession, withSession } from './conversations'

/** Follows the conversations of every project; a project's whole list comes with `load`. */
export const useConversations = (client: EngineClient) => {
  const [conversations, setConversations] = useState<Conversations>(new Map())
  /** How many events have told of conversations, and which one told last of each. */
  const told = useRef({ count: 0, last: new Map<string, number>() })

  const loaded = useRef(new Set<string>())

  useEffect(() => {
    const note = (key: string) => told.current.last.set(key, ++told.current.count)
    return client.onEvent((event) => {
      if (event.type === 'session.changed') {
        note(event.session.key)
        setConversations((known) => withSession(known, event.session))
      } else if (event.type === 'session.removed') {
        note(event.key)
        setConversations((known) => withoutSession(known, event.key))
      }
    })
  }, [client])

  const load = useCallback(
    async (projectId: string) => {
      loaded.current.add(projectId)
      const asked = told.current.count
      const { sessions } = await client.call('session.list', { projectId })
      const toldSince = (key: string) => (told.current.last.get(key) ?? 0) > asked
      setConversations((known) => withAnswer(known, projectId, sessions, toldSince))
    },
    [client],
  )

  // A new client stands for a line that was down, and for events that were lost. A failure leaves the old list.
  useEffect(() => {
    for (const projectId of loaded.current) load(projectId).catch(() => {})
  }, [load])

  return { conversations, load }
}

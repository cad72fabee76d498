import type { EngineClient, ThreadView } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

/** The threads of a coordinator, kept current; none while not `enabled`. */
export const useThreads = (client: EngineClient, key: string | null, enabled: boolean): ThreadView[] => {
  const [threads, setThreads] = useState<ThreadView[]>([])

  useEffect(() => {
    if (key === null || !enabled) return
    let live = true
    let asked = 0
    let shown = 0
    let known: string[] = []
    const load = async () => {
      const number = ++asked
      const answer = await client.call('session.threads', { key }).catch(() => null)
      // Without an answer the list stays as it is.
      if (!live || !answer || number < shown) return
      shown = number
      known = answer.threads.map((thread) => thread.key)
      setThreads(answer.threads)
    }
    load()
    const stop = client.onEvent((event) => {
      const concerns =
        event.type === 'session.changed'
          ? event.session.key === key || event.session.threadOf?.key === key
          : event.type === 'session.removed' && known.includes(event.key)
      if (concerns) load()
    })
    return () => {
      live = false
      stop()
      setThreads([])
    }
  }, [client, key, enabled])

  return threads
}

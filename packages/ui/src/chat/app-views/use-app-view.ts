import type { AppCard, AppView } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import type { AppHost } from './app-host-context'

interface Reading {
  view?: AppView
  /** Why there is none, or no longer. */
  problem?: string
}

/** Reads the view of a card, again with every `reload`. */
export const useAppView = ({ client, sessionKey }: AppHost, { server, resourceUri: uri }: AppCard) => {
  const [attempt, setAttempt] = useState(0)
  const [reading, setReading] = useState<Reading>({})

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt reads again
  useEffect(() => {
    let current = true
    const read = (reading: Reading) => {
      if (current) setReading(reading)
    }
    read({})
    client.call('app.resource', { sessionKey, server, uri }).then(
      (view) => read({ view }),
      (error: Error) => read({ problem: error.message }),
    )
    return () => {
      current = false
    }
  }, [client, sessionKey, server, uri, attempt])

  return {
    ...reading,
    reload: () => setAttempt(attempt + 1),
    /** Closes the view. */
    close: (problem: string) => setReading({ problem }),
  }
}

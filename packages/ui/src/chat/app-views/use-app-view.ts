import type { AppCard, AppView } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import type { AppHost } from './app-host-context'

interface LoadState {
  view?: AppView
  /** Why the view could not be loaded, or was closed. */
  problem?: string
}

/** Loads the view of a card, and again on each `reload`. */
export const useAppView = ({ client, sessionKey }: AppHost, { server, resourceUri: uri }: AppCard) => {
  const [attempt, setAttempt] = useState(0)
  const [loadState, setLoadState] = useState<LoadState>({})

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt reads again
  useEffect(() => {
    let current = true
    const setIfCurrent = (next: LoadState) => {
      if (current) setLoadState(next)
    }
    setIfCurrent({})
    client.call('app.resource', { sessionKey, server, uri }).then(
      (view) => setIfCurrent({ view }),
      (error: Error) => setIfCurrent({ problem: error.message }),
    )
    return () => {
      current = false
    }
  }, [client, sessionKey, server, uri, attempt])

  return {
    ...loadState,
    reload: () => setAttempt(attempt + 1),
    /** Closes the view and shows the reason. */
    close: (problem: string) => setLoadState({ problem }),
  }
}

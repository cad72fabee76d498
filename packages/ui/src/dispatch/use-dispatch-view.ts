import type { DispatchView, EngineClient } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

/** What the central reports, asked again and again. A failure keeps the last view. */
export const useDispatchView = (client: EngineClient, every = 3000) => {
  const [state, setState] = useState<{ view?: DispatchView; error?: Error }>({})
  const [round, setRound] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round restarts the polling
  useEffect(() => {
    let current = true
    const ask = () =>
      client.call('dispatch.list', {}).then(
        (view) => current && setState({ view }),
        (error) => current && setState(({ view }) => ({ view, error })),
      )
    ask()
    const timer = setInterval(ask, every)
    return () => {
      current = false
      clearInterval(timer)
    }
  }, [client, every, round])

  return { ...state, refresh: () => setRound((last) => last + 1) }
}

import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { hearOfAssistant, RESTING, readAssistant } from './assistant-state'

/** What the built-in assistant is at, away from its own screen. */
export const useZunState = (client: EngineClient) => {
  const [state, setState] = useState(RESTING)

  useEffect(() => {
    let live = true
    let heard = RESTING
    const load = async () => {
      const before = heard
      const history = await client.call('zun.history', { limit: 1 }).catch(() => null)
      // Without an answer the events alone tell. One that an event has overtaken is asked for again.
      if (!live || !history) return
      if (heard !== before) return load()
      heard = readAssistant(history)
      setState(heard)
    }
    load()
    const stop = client.onEvent((event) => {
      heard = hearOfAssistant(heard, event)
      setState(heard)
    })
    return () => {
      live = false
      stop()
    }
  }, [client])

  const resting = state.phase === 'idle'
  return {
    working: !resting || state.background > 0,
    waiting: resting && state.background > 0,
    asking: state.asking.length,
  }
}

import type { EngineClient, EngineEvent } from '@pelmoria/contract'
import { useEffect, useEffectEvent } from 'react'

/** Calls `onRan` when an agent or a run button has sent input to the conversation's main shell. */
export const useTerminalRan = (client: EngineClient, sessionKey: string | null, onRan: () => void): void => {
  const onEvent = useEffectEvent((event: EngineEvent) => {
    if (event.type === 'terminal.ran' && event.sessionKey === sessionKey) onRan()
  })
  useEffect(() => client.onEvent((event) => onEvent(event)), [client])
}

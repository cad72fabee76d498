import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { UNDO_MS, useSubscription, useTemporary } from '../../kit'
import type { RemovedDeck } from './deck-actions'

export type ListMemory = ReturnType<typeof useListMemory>

/** State of the deck list that must survive while a deck is open in its place. */
export const useListMemory = (client: EngineClient, sessionKey: string, remote: boolean) => {
  const [removed, setRemoved] = useTemporary<RemovedDeck>(UNDO_MS)
  const [importing, setImporting] = useState(false)
  // The design tokens may have changed while the tab was closed, so draw the slides again. Remote screens get no event
  // for such changes, and keep their pictures.
  const [tokensAt, setTokensAt] = useState(() => (remote ? 0 : Date.now()))
  useSubscription(client.onEvent, (event) => {
    if (event.type === 'designSystem.changed' && event.sessionKey === sessionKey) setTokensAt(Date.now())
  })
  return { removed, setRemoved, importing, setImporting, tokensAt }
}

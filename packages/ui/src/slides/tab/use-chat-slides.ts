import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { appShown, useApps } from '../../apps'
import { useDeckPick } from './use-deck-pick'

export type ChatSlides = ReturnType<typeof useChatSlides>

/** The state of a conversation's slides that its chat needs. */
export const useChatSlides = (client: EngineClient, chatKey: string | null) => {
  // The assistant's chat has a null key while it reloads after a reconnect. Keep the last key, so that a show goes on.
  const [sessionKey, setSessionKey] = useState(chatKey)
  if (chatKey !== null && chatKey !== sessionKey) setSessionKey(chatKey)
  const shown = appShown(useApps(client), 'slides') && sessionKey !== null
  const deckAsk = useDeckPick(sessionKey)
  return {
    /** The conversation's key as last known. */
    sessionKey,
    /** The slides app is on. */
    shown,
    deckAsk,
    /** Shows a deck in the rail or in the slides' own window. Undefined without the slides app. */
    openSlides: shown ? deckAsk.ask : undefined,
  }
}

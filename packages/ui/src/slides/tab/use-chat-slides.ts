import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { appShown, useApps } from '../../apps'
import { useDeckPick } from './use-deck-pick'

export type ChatSlides = ReturnType<typeof useChatSlides>

/** The slides of a chat: the request to open a deck in the rail, and the sheet that stands in for the rail. */
export const useChatSlides = (client: EngineClient, chatKey: string | null, docsHere: boolean) => {
  // The assistant's chat has no key while it is read again after a lost line, which must not end a show.
  const [sessionKey, setSessionKey] = useState(chatKey)
  if (chatKey !== null && chatKey !== sessionKey) setSessionKey(chatKey)
  const shown = appShown(useApps(client), 'slides') && sessionKey !== null
  const deckAsk = useDeckPick(sessionKey)
  const [open, setOpen] = useState(false)
  return {
    sessionKey,
    deckAsk,
    openSlides: shown ? deckAsk.ask : undefined,
    hasButton: shown && docsHere,
    open,
    setOpen,
  }
}

import { useEffect, useEffectEvent } from 'react'
import { useSubscription } from '../../kit'
import type { OpenTab, RailProps } from '../../rail'

/**
 * Opens the slides tab when a deck has changed or is asked for. `sessionKey` is null while the slides app is not shown.
 */
export const useSlidesOpening = (
  { client, shell, chat }: RailProps,
  sessionKey: string | null,
  open: OpenTab,
): void => {
  const { deckAsk } = chat.slides

  useEffect(() => {
    // The engine watches the folder only after a list call. An older PC rejects the call.
    if (sessionKey !== null) client.call('slides.decks', { sessionKey, previews: false }).catch(() => {})
  }, [client, sessionKey])
  useSubscription(client.onEvent, (event) => {
    if (event.type === 'slides.changed' && event.sessionKey === sessionKey) open('own-save')
  })

  const openAskedDeck = useEffectEvent(async (deck: string) => {
    if (sessionKey === null) return
    // The shell refuses the deck unless the tab is out in a window of its own.
    const inWindow = await shell?.panels?.pick('slides-editor', sessionKey, deck).catch(() => false)
    if (inWindow) deckAsk.clear()
    else open()
  })
  useEffect(() => {
    if (deckAsk.pick) openAskedDeck(deckAsk.pick.deck)
  }, [deckAsk.pick])
}

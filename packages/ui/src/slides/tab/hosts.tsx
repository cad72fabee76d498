// The slides tab in the rail and in a panel window.
import { DECK_NAME } from '@pelmoria/contract'
import { useEffect } from 'react'
import type { PanelBodyProps, TabBodyProps } from '../../rail'
import { SlidesTab } from './slides-tab'
import { useDeckPick } from './use-deck-pick'

export const SlidesInRail = ({ client, shell, chat: { slides, followUp } }: TabBodyProps) =>
  slides.sessionKey !== null && (
    <SlidesTab
      client={client}
      sessionKey={slides.sessionKey}
      notes
      shell={shell}
      remote={!shell}
      pick={slides.deckAsk.pick}
      onPicked={slides.deckAsk.clear}
      onAsk={followUp}
    />
  )

export const SlidesInPanel = ({ client, shell, sessionKey }: PanelBodyProps) => {
  const { pick, ask, clear } = useDeckPick(sessionKey)
  const panels = shell?.panels
  useEffect(() => {
    if (!panels) return
    const openPicked = async () => {
      const deck = await panels.takePick().catch(() => null) // The window then stays as it is.
      if (deck && DECK_NAME.test(deck)) ask(deck)
    }
    openPicked()
    return panels.onPicked(openPicked)
  }, [panels, ask])
  return <SlidesTab client={client} sessionKey={sessionKey} shell={shell} pick={pick} onPicked={clear} />
}

import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { useSubscription } from '../kit'
import { type Panel, withoutPanel, withPanel } from '../routes/panel'

export type SidePanelList = ReturnType<typeof useSidePanels>

/** The conversations beside the main one. A panel closes when its conversation becomes the main one or is deleted. */
export const useSidePanels = (client: EngineClient, mainId: string | undefined) => {
  const [stored, setStored] = useState<readonly Panel[]>([])
  // Remove the main conversation's panel during rendering, not in an effect, so that no conversation is ever drawn
  // twice.
  const panels = withoutPanel(stored, mainId)
  if (panels !== stored) setStored(panels)

  useSubscription(client.onEvent, (event) => {
    if (event.type === 'session.removed') setStored((now) => withoutPanel(now, event.key))
  })

  return {
    panels,
    add: (panel: Panel) => setStored((now) => withPanel(now, panel, mainId)),
    close: (id: string) => setStored((now) => withoutPanel(now, id)),
  }
}

import { appShown, useApps } from '../apps'
import { lazyComponent, PresentationIcon } from '../kit'
import type { RailTab } from '../rail'
import { PANEL_COPY, RAIL_LABEL } from '../rail/texts'
import { useSlidesOpening } from './tab/use-slides-opening'

export const slidesTab: RailTab = {
  id: 'slides-editor',
  label: RAIL_LABEL['slides-editor'],
  heading: PANEL_COPY.label['slides-editor'],
  icon: PresentationIcon,
  layout: 'wide',
  useStatus(rail, open) {
    const shown = appShown(useApps(rail.client), 'slides')
    const sessionKey = shown ? rail.chat.slidesKey : null
    useSlidesOpening(rail, sessionKey, open)
    return { offered: sessionKey !== null }
  },
  body: lazyComponent(async () => (await import('./tab/hosts')).SlidesInRail),
  panel: lazyComponent(async () => (await import('./tab/hosts')).SlidesInPanel),
}

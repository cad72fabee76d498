import { lazyComponent, PresentationIcon } from '../kit'
import type { RailTab } from '../rail'
import { PANEL_COPY, RAIL_LABEL } from '../rail/texts'
import { SlidesButton } from './tab/slides-button'
import { useSlidesOpening } from './tab/use-slides-opening'

export const slidesTab: RailTab = {
  id: 'slides-editor',
  label: RAIL_LABEL['slides-editor'],
  heading: PANEL_COPY.label['slides-editor'],
  icon: PresentationIcon,
  layout: 'wide',
  useStatus(rail, open) {
    const { slides } = rail.chat
    const sessionKey = slides.shown ? slides.sessionKey : null
    useSlidesOpening(rail, sessionKey, open)
    return { offered: sessionKey !== null }
  },
  button: SlidesButton,
  body: lazyComponent(async () => (await import('./tab/hosts')).SlidesInRail),
  panel: lazyComponent(async () => (await import('./tab/hosts')).SlidesInPanel),
}

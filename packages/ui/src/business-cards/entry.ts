import { appShown, useApps } from '../apps/use-apps'
import { ContactCardIcon, lazyComponent } from '../kit'
import type { RailTab } from '../rail'
import { RAIL_LABEL } from '../rail/texts'
import { BusinessCardsButton } from './business-cards-button'

export const businessCardsTab: RailTab = {
  id: 'cards',
  label: RAIL_LABEL.cards,
  icon: ContactCardIcon,
  useStatus: ({ client }) => ({ offered: appShown(useApps(client), 'cards') }),
  button: BusinessCardsButton,
  body: lazyComponent(async () => (await import('./cards-panel')).CardsPanel),
}

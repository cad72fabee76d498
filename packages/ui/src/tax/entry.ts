import { appShown, useApps } from '../apps/use-apps'
import { lazyComponent, ReceiptIcon } from '../kit'
import type { RailTab } from '../rail'
import { RAIL_LABEL } from '../rail/texts'

export const taxTab: RailTab = {
  id: 'tax',
  label: RAIL_LABEL.tax,
  icon: ReceiptIcon,
  useStatus: ({ client }) => ({ offered: appShown(useApps(client), 'tax') }),
  body: lazyComponent(async () => (await import('./tax-tab')).TaxTab),
}

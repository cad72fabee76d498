import { InfoIcon, lazyComponent } from '../../kit'
import type { RailTab } from '../rail-tab'
import { RAIL_LABEL } from '../texts'

export const infoTab: RailTab = {
  id: 'info',
  label: RAIL_LABEL.info,
  icon: InfoIcon,
  useStatus: ({ project }) => ({ offered: project !== undefined }),
  body: lazyComponent(async () => (await import('./info-tab')).InfoTab),
}

import { lazyComponent, OfficeIcon } from '../kit'
import type { RailTab } from '../rail'
import { RAIL_LABEL } from '../rail/texts'
import type { ScreenCell } from '../routes/screen-cell'
import { OFFICE } from './texts'
import { useOfficeView } from './use-office-view'

export const officeScreen = lazyComponent(async () => (await import('./screen/office-screen')).OfficeScreen)

export const officeCell: ScreenCell = {
  route: { kind: 'office' },
  label: OFFICE.title,
  icon: OfficeIcon,
  useOffered: () => true,
  useWaiting(client) {
    const count = useOfficeView(client)?.counts.approval ?? 0
    return { count, label: OFFICE.sidebarApprovals(count) }
  },
}

export const officeTab: RailTab = {
  id: 'office',
  label: RAIL_LABEL.office,
  icon: OfficeIcon,
  useStatus: ({ office }) => ({ offered: office !== undefined }),
  body: lazyComponent(async () => (await import('./office-tab')).OfficeTab),
}

import { LayersIcon, lazyComponent } from '../../kit'
import type { RailTab } from '../rail-tab'
import { RAIL_LABEL } from '../texts'

export const backgroundTab: RailTab = {
  id: 'tasks',
  label: RAIL_LABEL.tasks,
  icon: LayersIcon,
  useStatus: ({ chat, openSubagent }) => ({ offered: chat.state.key !== null && openSubagent !== undefined }),
  body: lazyComponent(async () => (await import('./background-tab')).BackgroundTab),
}

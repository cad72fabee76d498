import { ClockIcon, lazyComponent } from '../kit'
import type { ScreenCell } from '../routes/screen-cell'
import { AUTOMATIONS_UI } from './texts'

export const automationsScreen = lazyComponent(
  async () => (await import('./automations-screen')).AutomationsScreen,
)

export const automationsCell: ScreenCell = {
  route: { kind: 'automations' },
  label: AUTOMATIONS_UI.title,
  icon: ClockIcon,
  useOffered: ({ shell }) => shell !== undefined,
}

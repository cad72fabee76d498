import { appShown, useApps } from '../apps'
import { lazyComponent, MonitorIcon } from '../kit'
import type { ScreenCell } from '../routes/screen-cell'
import { DISPATCH_UI } from './texts'

export const dispatchScreen = lazyComponent(async () => (await import('./dispatch-screen')).DispatchScreen)

export const dispatchCell: ScreenCell = {
  route: { kind: 'dispatch' },
  label: DISPATCH_UI.title,
  icon: MonitorIcon,
  useOffered: ({ client }) => appShown(useApps(client), 'dispatch'),
}

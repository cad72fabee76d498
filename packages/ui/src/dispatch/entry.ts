/*
 * Describes the dispatch screen to the routes, and loads its code through a dynamic import, so
 * that the code is fetched only when it is needed.
 */
import { appShown, useApps } from '../apps'
import { lazyComponent, MonitorIcon } from '../kit'
import type { ScreenCell } from '../routes/screen-cell'
import { SCREEN_NAMES } from '../texts/screens'

export const dispatchScreen = lazyComponent(async () => (await import('./dispatch-screen')).DispatchScreen)

export const dispatchCell: ScreenCell = {
  route: { kind: 'dispatch' },
  label: SCREEN_NAMES.dispatch,
  icon: MonitorIcon,
  useOffered: ({ client }) => appShown(useApps(client), 'dispatch'),
}

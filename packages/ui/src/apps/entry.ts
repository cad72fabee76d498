/*
 * Describes the apps screen for navigation, and loads its code through a dynamic import.
 */
import { GridIcon, lazyComponent } from '../kit'
import type { ScreenCell } from '../routes/screen-cell'
import { APPS_UI } from './texts'
import { useApps } from './use-apps'

export const appsScreen = lazyComponent(async () => (await import('./apps-screen')).AppsScreen)

export const appsCell: ScreenCell = {
  route: { kind: 'apps' },
  label: APPS_UI.title,
  icon: GridIcon,
  // Neither undefined nor "old" is an array, so only a real list offers the screen.
  useOffered: ({ client }) => Array.isArray(useApps(client)),
}

/*
 * Declares the automations screen, whose code is loaded on demand by a dynamic import, and its
 * cell, which is offered only where a `shell` exists.
 */
import { ClockIcon, lazyComponent } from '../kit'
import type { ScreenCell } from '../routes/screen-cell'
import { SCREEN_NAMES } from '../texts/screens'

export const automationsScreen = lazyComponent(
  async () => (await import('./automations-screen')).AutomationsScreen,
)

export const automationsCell: ScreenCell = {
  route: { kind: 'automations' },
  label: SCREEN_NAMES.automations,
  icon: ClockIcon,
  useOffered: ({ shell }) => shell !== undefined,
}

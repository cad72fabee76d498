/*
 * Puts the sub-agent screen behind a dynamic import, so its code loads separately.
 */
import { lazyComponent } from '../../kit'

export const subagentScreen = lazyComponent(
  async () => (await import('./subagent-route-screen')).SubagentRouteScreen,
)

import path from 'node:path'
import type { EngineWorld } from '@pelmoria/engine'
import type { DesktopPlatform } from './platform'

/**
 * A release has the plug-in in its resources and updates the agents' tools. A development build, which is in
 * apps/desktop/dist, reads the plug-in from the repository and updates nothing.
 */
export const harnessDeps = ({
  packaged,
  paths,
}: Pick<DesktopPlatform, 'packaged' | 'paths'>): Pick<EngineWorld, 'harnessDir' | 'harnessKeepCurrent'> => ({
  harnessDir: path.resolve(paths.resources, packaged ? '.' : '../../..', 'plugins', 'pelmoria'),
  harnessKeepCurrent: packaged,
})

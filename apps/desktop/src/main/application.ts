/*
 * Builds the desktop platform from the start values, wraps it in a shell and passes that shell to
 * the start-up. The order is fixed by what each step needs: the shell takes the platform, and the
 * catcher of stray errors takes the shell, so it is in place before startUp runs.
 */
import path from 'node:path'
import { BRIDGE_DATA, pageBridge } from './bridge/page-bridge'
import { catchStrayErrors } from './failures'
import { applicationIcon } from './icons'
import { createDesktopPlatform } from './platform'
import type { EarlyStart } from './platform/early-start'
import { desktopConfig } from './remote/cloud/config'
import { HIDDEN, Shell } from './shell'
import { startUp } from './start-up'

interface Start {
  version: string
  packaged: boolean
  resources: string
  dataFolder: string
  background: boolean
  early: EarlyStart
}

export const runApplication = async (start: Start): Promise<void> => {
  const { version, packaged, resources, dataFolder, background, early } = start
  const platform = createDesktopPlatform(
    {
      name: 'pelmoria',
      version,
      packaged,
      data: dataFolder,
      resources,
      pages: path.join(resources, 'ui'),
      connectOrigin: desktopConfig(process.env, packaged).roomStorageOrigin,
      icon: applicationIcon,
      bridge: pageBridge,
      bridgeData: BRIDGE_DATA,
    },
    { early },
  )
  // `background` comes from the caller, while HIDDEN is looked up in this process's own arguments.
  const shell = new Shell(platform, background, process.argv.includes(HIDDEN))
  catchStrayErrors(shell)
  await startUp({ shell, dataFolder })
}

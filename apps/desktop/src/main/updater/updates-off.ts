import { existsSync } from 'node:fs'
import path from 'node:path'
import type { UpdatesOffReason } from '@pelmoria/contract'

/** The file in a release's resources that contains the address of its updates. */
export const FEED_FILE = 'app-update.yml'

interface Build {
  packaged: boolean
  resourcesPath: string
  env: NodeJS.ProcessEnv
  platform: NodeJS.Platform
  adhoc(): boolean
  installed(): boolean
  store: boolean
}

/** The reason why this build does not update itself; null if it does. */
export const updatesOff = (build: Build): UpdatesOffReason | null => {
  const { platform } = build
  if (!build.packaged || build.env.PELMORIA_NO_UPDATE === '1') return 'dev'
  if (platform === 'win32' && build.store) return 'store'
  if (platform === 'darwin' && build.adhoc()) return null // its updater needs no feed file
  if (!existsSync(path.join(build.resourcesPath, FEED_FILE))) return 'dev'
  if (platform === 'win32' && !build.installed()) return 'portable'
  return null
}

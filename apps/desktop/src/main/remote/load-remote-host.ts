import { homedir } from 'node:os'
import path from 'node:path'
import type { EngineWorld, NetworkPlaces } from '@pelmoria/engine'
import { machineName, managedBin, networkHome } from '@pelmoria/engine/basics'
import type { DesktopPlatform } from '../platform'
import { desktopConfig, desktopWebOrigin, isCloudConfigured, originVariable } from './cloud/config'
import type { DesktopRemoteHost } from './remote-host'
import { remoteFileLog } from './remote-log'

interface LoadOptions {
  platform: Pick<DesktopPlatform, 'packaged' | 'version' | 'openExternal' | 'paths'>
  dataDir: string
  onUpdateRequired(): void
  network?: NetworkPlaces
}

/** Creates the application's remote host. Undefined while no cloud is configured; its code is then never loaded. */
export const loadRemoteHost = async (options: LoadOptions): Promise<DesktopRemoteHost | undefined> => {
  const { platform, dataDir, onUpdateRequired, network } = options
  const { env } = process
  const config = desktopConfig(env, platform.packaged)
  if (!isCloudConfigured(config)) return undefined
  const { createRemoteHost } = await import('./remote-host')
  return createRemoteHost({
    dataDir,
    config,
    webOrigin: desktopWebOrigin(env, config),
    onUpdateRequired,
    openUrl: (address) => platform.openExternal(address),
    appVersion: platform.version,
    pcName: machineName(),
    jobWorkerPath: path.join(platform.paths.resources, 'pc-job-worker.mjs'),
    network: network ?? { bin: managedBin(homedir(), process.platform), home: networkHome(homedir(), env) },
    log: remoteFileLog(path.join(dataDir, 'logs', 'remote.log')),
  })
}

/**
 * The GitHub app and servers for linking GitHub to team rooms. A development build can use a stand-in for both of
 * GitHub's origins.
 */
export const githubSettings = (
  packaged: boolean,
  env = process.env,
): Omit<NonNullable<EngineWorld['githubOAuth']>, 'vault'> => {
  const origin = packaged ? undefined : originVariable(env, 'PELMORIA_GITHUB_ORIGIN')
  const clientId = desktopConfig(env, packaged).githubClientId
  return origin ? { clientId, origins: { web: origin, api: origin } } : { clientId }
}

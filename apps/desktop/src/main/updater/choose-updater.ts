import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { Updater } from '../platform'
import { MacSelfUpdater } from '../platform/updates/mac-self-updater'
import { PackageInstaller } from '../platform/updates/package-installer'
import type { Release } from '../release'
import type { Shell } from '../shell'
import type { UpdaterOptions } from './updater'
import { FEED_FILE } from './updates-off'

interface Choice {
  shell: Shell
  release: Release
  /** The path of the running macOS bundle, if it has an ad-hoc signature. */
  adhocBundle: string | undefined
  env: NodeJS.ProcessEnv
  log(message: string): void
}

/** Returns the macOS self-updater for a bundle with an ad-hoc signature, otherwise the platform's installer. */
export const chooseUpdater = ({
  shell,
  release: { version, publicKey, macFeed },
  adhocBundle,
  env,
  log,
}: Choice): { updater: Updater } & Pick<UpdaterOptions, 'quitForUpdate'> => {
  const { paths } = shell.platform
  const feed = { version, arch: process.arch === 'x64' ? 'x64' : 'arm64', publicKey, log } as const
  if (adhocBundle) {
    const updater = new MacSelfUpdater({
      ...feed,
      url: env.PELMORIA_MAC_UPDATE_URL || macFeed,
      bundle: adhocBundle,
      workDir: path.join(paths.temp, 'pelmoria-next-update'),
      pid: process.pid,
      quit: shell.quit,
    })
    return { updater }
  }
  const updater = new PackageInstaller({
    ...feed,
    url: /^url: (\S+)/m.exec(readFileSync(path.join(paths.resources, FEED_FILE), 'utf8'))?.[1] ?? '',
    installation: path.dirname(shell.exe),
    quit: (relaunch) => (relaunch ? shell.restart() : shell.quit()),
  })
  return { updater, quitForUpdate: (callback) => updater.on('before-quit-for-update', callback) }
}

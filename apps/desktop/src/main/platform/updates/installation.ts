// Finds out how the running application was installed.
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import path from 'node:path'

/** The macOS bundle that contains the executable. An unpacked archive has none. */
export const bundleOf = (exe: string): string | undefined =>
  /^(.+\.app)\/Contents\/MacOS\/[^/]+$/.exec(exe)?.[1]

/** Whether the application bundle has no developer's signature. */
export const isAdhocSigned = (bundle: string): boolean => {
  const { status, stderr } = spawnSync('codesign', ['-dv', bundle], { encoding: 'utf8', timeout: 5000 })
  return status !== 0 || stderr.includes('Signature=adhoc')
}

/** Whether the executable is the launcher of a complete installation, whose versions can be switched. */
export const isInstallation = (exe: string): boolean => existsSync(path.join(path.dirname(exe), 'current'))

/** The Microsoft Store installs its applications in this folder. */
export const isFromStore = (exe: string): boolean => /\\WindowsApps\\/i.test(exe)

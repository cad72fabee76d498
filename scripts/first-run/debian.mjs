import { existsSync, readFileSync } from 'node:fs'
import { run, say } from './run.mjs'

const release = '/etc/os-release'

export const isDebianRoot = () =>
  process.getuid?.() === 0 && existsSync(release) && /^ID=debian$/m.test(readFileSync(release, 'utf8'))

/** @type {Promise<boolean> | undefined} */
let listUpdate

/** @param {string[]} names */
export async function installDebianPackages(names) {
  say(`Installing ${names.join(', ')} …`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  listUpdate ??= run('apt-get', ['update', '-qq'], { env })
  await listUpdate // may fail for some sources and still find the packages
  // Another installation may be running, ours or the system's own: wait for its lock.
  const options = ['-y', '-qq', '--no-install-recommends', '-o', 'DPkg::Lock::Timeout=600']
  return run('apt-get', ['install', ...options, ...names], { env })
}

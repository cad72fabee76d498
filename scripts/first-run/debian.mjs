import { existsSync, readFileSync } from 'node:fs'
import { run, say } from './run.mjs'

const release = '/etc/os-release'

export const isDebianRoot = () =>
  process.getuid?.() === 0 && existsSync(release) && /^ID=debian$/m.test(readFileSync(release, 'utf8'))

/** @param {string[]} names */
export async function installDebianPackages(names) {
  say(`Installing ${names.join(', ')} …`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  await run('apt-get', ['update', '-qq'], { env }) // may fail in part and still name what is needed
  return run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...names], { env })
}

// What the tests need that look at real windows on a virtual screen.
import { existsSync } from 'node:fs'
import path from 'node:path'
import { installDebianPackages, isDebianRoot } from './debian.mjs'
import { say } from './run.mjs'

/** One command of each Debian package. */
const tools = {
  Xvfb: 'xvfb',
  openbox: 'openbox',
  xdotool: 'xdotool',
  wmctrl: 'wmctrl',
  xprop: 'x11-utils',
  'dbus-launch': 'dbus-x11',
}

function missingPackages() {
  if (process.platform !== 'linux') return []
  const folders = (process.env.PATH ?? '').split(':')
  return Object.entries(tools)
    .filter(([command]) => !folders.some((folder) => existsSync(path.join(folder, command))))
    .map(([, name]) => name)
}

export const display = {
  isReady: () => missingPackages().length === 0,

  async prepare() {
    if (isDebianRoot()) await installDebianPackages(missingPackages())
    const missing = missingPackages()
    if (missing.length > 0)
      say(`Tests with windows on a virtual screen need these packages: ${missing.join(', ')}`)
  },
}

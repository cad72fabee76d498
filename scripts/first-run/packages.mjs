/*
 * Keeps `node_modules` in step with the lock file and the running Node.js. `isReady` only compares
 * a stored fingerprint and looks for the database module, while `prepare` compares package by
 * package and reinstalls on a mismatch.
 */
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { isDatabaseBuilt, prepareDatabase } from './database-module.mjs'
import { npm, root, say, Unable } from './run.mjs'

const modules = path.join(root, 'node_modules')
const lockFile = path.join(root, 'package-lock.json')
const doneFile = path.join(modules, '.first-run')

/** Changes whenever the installed packages may be outdated. */
function fingerprint() {
  const hash = createHash('sha256').update(readFileSync(lockFile))
  // Another Node.js version counts as a change too, since the native database module may not load
  // in it.
  return hash.update(`${process.version} ${process.platform} ${process.arch}`).digest('hex')
}

/** After a manual `npm install` the packages are already correct, and `npm ci` would only delete and reinstall them. */
function matchesLock() {
  // npm's own record of what it installed in this folder.
  const list = path.join(modules, '.package-lock.json')
  if (!existsSync(list)) return false
  const present = JSON.parse(readFileSync(list, 'utf8')).packages
  const wanted = JSON.parse(readFileSync(lockFile, 'utf8')).packages
  return Object.entries(wanted).every(([place, { version, link, optional, os, cpu, libc }]) => {
    // Links and the repository's own folders are not downloaded, so they have no installed version
    // to compare.
    if (link || !place.startsWith('node_modules/')) return true
    const surelyFitsThisSystem = !libc && os?.includes(process.platform) && cpu?.includes(process.arch)
    // On linux x64, an optional package for arm64 may be absent, but one for linux and x64 without
    // a `libc` entry must be there.
    if (optional && !surelyFitsThisSystem) return true
    return present[place]?.version === version && existsSync(path.join(root, place, 'package.json'))
  })
}

export const packages = {
  isReady: () =>
    existsSync(doneFile) && readFileSync(doneFile, 'utf8') === fingerprint() && isDatabaseBuilt(),

  async prepare() {
    if (!matchesLock()) {
      say('Installing packages …')
      const options = ['--ignore-scripts', '--include=dev', '--include=optional', '--no-audit', '--no-fund']
      if (!(await npm(['ci', ...options]))) {
        throw new Unable('The packages could not be installed; the reason stands above.')
      }
    }
    await prepareDatabase()
    // Written last, so that a failed preparation is not taken for a finished one.
    writeFileSync(doneFile, fingerprint())
  },
}

// Prepares better-sqlite3, whose native code is not in its package: downloads or compiles it. The result is cached in
// the person's cache folder for other copies of the repository.
import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs'
import { createRequire } from 'node:module'
import { homedir } from 'node:os'
import path from 'node:path'
import { installDebianPackages, isDebianRoot } from './debian.mjs'
import { npm, root, run, say, Unable } from './run.mjs'

const ours = path.join(root, 'node_modules', 'better-sqlite3')

const binaryIn = (/** @type {string} */ folder) =>
  path.join(folder, 'build', 'Release', 'better_sqlite3.node')

export const isDatabaseBuilt = (folder = ours) => existsSync(binaryIn(folder))

/** @param {string} folder */
function canLoad(folder) {
  const openOne = `new (require(${JSON.stringify(folder)}))(':memory:').close()`
  return isDatabaseBuilt(folder) && spawnSync(process.execPath, ['-e', openOne]).status === 0
}

function cacheFolder() {
  if (process.platform === 'darwin') return path.join(homedir(), 'Library', 'Caches')
  if (process.platform === 'win32')
    return process.env.LOCALAPPDATA ?? path.join(homedir(), 'AppData', 'Local')
  return process.env.XDG_CACHE_HOME || path.join(homedir(), '.cache')
}

/** The cached file's name contains everything that it must match. @param {string} folder */
function cachedBinary(folder) {
  const { version } = JSON.parse(readFileSync(path.join(folder, 'package.json'), 'utf8'))
  const name = `better-sqlite3-${version}-node${process.versions.modules}-${process.platform}-${process.arch}.node`
  return path.join(cacheFolder(), 'pelmoria', name)
}

/**
 * Copies under a temporary name and renames the copy at the end, so that nobody loads half a file.
 * @param {string} from
 * @param {string} to
 */
function copyWhole(from, to) {
  const unfinished = `${to}.${process.pid}`
  mkdirSync(path.dirname(to), { recursive: true })
  copyFileSync(from, unfinished)
  renameSync(unfinished, to)
}

/** Downloads a prebuilt module, which exists for Node.js 22 and later. @param {string} folder */
function download(folder) {
  const installer = createRequire(path.join(folder, 'package.json')).resolve('prebuild-install/bin.js')
  return run(process.execPath, [installer], { cwd: folder })
}

/** @param {string} folder */
function compile(folder) {
  const nodeFolder = path.resolve(process.execPath, '..', '..')
  const hasHeaders = existsSync(path.join(nodeFolder, 'include', 'node', 'node.h'))
  // Without headers beside Node.js, node-gyp downloads them.
  return npm(['run', 'build-release'], {
    cwd: folder,
    env: hasHeaders ? { npm_config_nodedir: nodeFolder } : {},
  })
}

/** Makes the better-sqlite3 package in `folder` loadable by the running Node.js. */
export async function prepareDatabase(folder = ours) {
  const binary = binaryIn(folder)
  const kept = cachedBinary(folder)
  if (!canLoad(folder) && existsSync(kept)) copyWhole(kept, binary)
  if (!canLoad(folder)) {
    say('Looking for a ready-made database module …')
    await download(folder)
  }
  if (!canLoad(folder)) {
    say('Compiling the database module, about a minute …')
    let done = await compile(folder)
    if (!done && isDebianRoot())
      done = (await installDebianPackages(['python3', 'make', 'g++'])) && (await compile(folder))
    if (!done || !canLoad(folder)) {
      throw new Unable(
        'The database module could be neither downloaded nor compiled. Use Node.js 22 or newer, for which it comes ready-made, or install Python 3, make and a C++ compiler.',
      )
    }
  }
  if (!existsSync(kept)) copyWhole(binary, kept)
}

// Installs the packages of a downloaded version. The running version starts this script, with its own folder as the
// argument.
import {
  copyFileSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  symlinkSync,
} from 'node:fs'
import path from 'node:path'
import { bootstrap } from '../bootstrap.mjs'
import { giveUp, root } from '../first-run/run.mjs'

/** @param {string} from @param {string} to */
function linkFile(from, to) {
  try {
    linkSync(from, to)
  } catch {
    copyFileSync(from, to) // the file system has no hard links
  }
}

/** @param {string} from @param {string} to */
function linkFolder(from, to) {
  mkdirSync(to)
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    if (entry.name === '.first-run') continue // each version records separately that its packages are installed
    const source = path.join(from, entry.name)
    const target = path.join(to, entry.name)
    if (entry.isDirectory()) linkFolder(source, target)
    else if (entry.isSymbolicLink()) symlinkSync(readlinkSync(source), target)
    else linkFile(source, target)
  }
}

/** @param {string} folder */
const lockOf = (folder) => readFileSync(path.join(folder, 'package-lock.json'), 'utf8')

const running = String(process.argv[2])
// Identical packages are linked, which needs no download and no disk space.
if (lockOf(running) === lockOf(root)) {
  linkFolder(path.join(running, 'node_modules'), path.join(root, 'node_modules'))
}
await bootstrap([]).catch(giveUp)

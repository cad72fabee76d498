// Gives a downloaded version its packages. The running version calls this, with its own folder as the argument.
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
    copyFileSync(from, to) // a file system without hard links
  }
}

/** @param {string} from @param {string} to */
function linkFolder(from, to) {
  mkdirSync(to)
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    if (entry.name === '.first-run') continue // each version notes for itself that its packages fit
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
// The same packages cost neither a download nor disk space.
if (lockOf(running) === lockOf(root)) {
  linkFolder(path.join(running, 'node_modules'), path.join(root, 'node_modules'))
}
await bootstrap([]).catch(giveUp)

// Installs everything that a fresh copy of the repository needs. Does nothing if all is installed.
//
//   node scripts/bootstrap.mjs [browser] [tests]
//
// It runs before anything is installed, so it and everything that it imports use only Node.js built-ins.
import { realpathSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { browser } from './first-run/browser.mjs'
import { packages } from './first-run/packages.mjs'
import { giveUp, root, Unable } from './first-run/run.mjs'
import { testPrograms } from './first-run/test-programs.mjs'
import { inTurn } from './first-run/turn.mjs'

const extras = { browser, tests: testPrograms }

/**
 * @typedef {{ isReady: () => boolean | Promise<boolean>, prepare: () => Promise<void> }} Step
 */

/** @param {Step} step @param {string} [turnFile] */
async function prepare(step, turnFile) {
  if (await step.isReady()) return
  await inTurn(async () => {
    // Another command may have prepared it while this one waited for its turn.
    if (!(await step.isReady())) await step.prepare()
  }, turnFile)
}

/** @param {Step[]} steps */
async function preparePrograms(steps) {
  for (const step of steps) await prepare(step, path.join(root, '.cache', 'preparing-programs.lock'))
}

/** @param {string[]} names of the extras that are needed */
export async function bootstrap(names) {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) {
    throw new Unable(`Node.js 20.19 or newer is needed; this is ${process.versions.node}.`)
  }
  const wanted = Object.entries(extras).filter(([name]) => names.includes(name))
  // Install the system's programs while npm runs. If one fails, still wait for the other.
  const results = await Promise.allSettled([
    prepare(packages),
    preparePrograms(wanted.map(([, extra]) => extra)),
  ])
  for (const result of results) if (result.status === 'rejected') throw result.reason
}

if (realpathSync(process.argv[1] ?? '') === fileURLToPath(import.meta.url)) {
  await bootstrap(process.argv.slice(2)).catch(giveUp)
}

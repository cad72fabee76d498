// Makes a fresh copy able to run, and does nothing when all is in place.
//
//   node scripts/bootstrap.mjs [browser] [tests]
//
// It runs before anything is installed, so it and all it imports use Node's built-in modules only.
import { realpathSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { browser } from './first-run/browser.mjs'
import { packages } from './first-run/packages.mjs'
import { giveUp, Unable } from './first-run/run.mjs'
import { testPrograms } from './first-run/test-programs.mjs'
import { inTurn } from './first-run/turn.mjs'

const extras = { browser, tests: testPrograms }

/** @param {string[]} names of the extras that are needed */
export async function bootstrap(names) {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) {
    throw new Unable(`Node.js 20.19 or newer is needed; this is ${process.versions.node}.`)
  }
  const wanted = Object.entries(extras).filter(([name]) => names.includes(name))
  for (const step of [packages, ...wanted.map(([, extra]) => extra)]) {
    if (step.isReady()) continue
    await inTurn(async () => {
      if (!step.isReady()) await step.prepare()
    })
  }
}

if (realpathSync(process.argv[1] ?? '') === fileURLToPath(import.meta.url)) {
  await bootstrap(process.argv.slice(2)).catch(giveUp)
}

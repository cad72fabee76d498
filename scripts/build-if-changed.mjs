// Builds the application when a source changed since the last build.
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { root, run, Unable } from './first-run/run.mjs'
import { inTurn } from './first-run/turn.mjs'

const builtFrom = path.join(root, 'apps/desktop/dist/.built-from')

const NO_SOURCE = /^(node_modules|dist)$|\.(test|bench)\.tsx?$/

/**
 * Returns a line with size and time for each source file, except tests. Every start waits for this, so it joins paths by
 * hand, which is faster.
 * @param {string} folder @returns {string}
 */
function stateOf(folder) {
  let state = ''
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (NO_SOURCE.test(entry.name)) continue
    const place = `${folder}/${entry.name}`
    state += entry.isDirectory() ? stateOf(place) : stateOfFile(place)
  }
  return state
}

/** @param {string} file */
function stateOfFile(file) {
  const { size, mtimeMs } = statSync(file)
  return `${file} ${size} ${mtimeMs}\n`
}

function sourceHash() {
  const folders = ['packages', 'apps', 'plugins', '.claude-plugin'].map((name) => path.join(root, name))
  const tools = ['package-lock.json', 'scripts/build.mjs'].map((name) => path.join(root, name))
  const state = [...folders.map(stateOf), ...tools.map(stateOfFile)].join('')
  return createHash('sha256').update(state).digest('hex')
}

const isBuilt = () => existsSync(builtFrom) && readFileSync(builtFrom, 'utf8') === sourceHash()

async function buildApplication() {
  console.error('Building …')
  rmSync(builtFrom, { force: true })
  const state = sourceHash() // read before building, so that a change during the build causes another one next time
  // Build in a separate process: this one runs as long as the application, and would keep the build's memory.
  if (!(await run(process.execPath, [path.join(root, 'scripts/build.mjs')]))) {
    throw new Unable('The application could not be built; the reason stands above.')
  }
  writeFileSync(builtFrom, state)
}

/** @param {Promise<void>} packagesReady what a build needs; the check does not wait for it */
export async function buildIfChanged(packagesReady) {
  const upToDate = isBuilt()
  await packagesReady
  if (upToDate) return
  await inTurn(async () => {
    if (!isBuilt()) await buildApplication()
  })
}

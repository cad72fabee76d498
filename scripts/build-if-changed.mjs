// Builds the application when a source changed since the last build.
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { root, run, Unable } from './first-run/run.mjs'
import { inTurn } from './first-run/turn.mjs'

const builtFrom = path.join(root, 'apps/desktop/dist/.built-from')

/** @param {string} folder @returns {string[]} */
function filesBelow(folder) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    if (entry.name === 'node_modules' || entry.name === 'dist') return []
    const place = path.join(folder, entry.name)
    return entry.isDirectory() ? filesBelow(place) : [place]
  })
}

function sourceState() {
  const sources = ['packages', 'apps', 'plugins', '.claude-plugin'].flatMap((folder) =>
    filesBelow(path.join(root, folder)),
  )
  const tools = ['package-lock.json', 'scripts/build.mjs'].map((file) => path.join(root, file))
  const hash = createHash('sha256')
  for (const file of [...sources, ...tools].sort()) {
    const { size, mtimeMs } = statSync(file)
    hash.update(`${file} ${size} ${mtimeMs}\n`)
  }
  return hash.digest('hex')
}

const isBuilt = () => existsSync(builtFrom) && readFileSync(builtFrom, 'utf8') === sourceState()

async function buildApplication() {
  console.error('Building …')
  rmSync(builtFrom, { force: true })
  const state = sourceState() // taken before: what changes meanwhile is built next time
  // In a process of its own: this one stays for as long as the application runs, and would keep all that building took.
  if (!(await run(process.execPath, [path.join(root, 'scripts/build.mjs')]))) {
    throw new Unable('The application could not be built; the reason stands above.')
  }
  writeFileSync(builtFrom, state)
}

export async function buildIfChanged() {
  if (isBuilt()) return
  await inTurn(async () => {
    if (!isBuilt()) await buildApplication()
  })
}

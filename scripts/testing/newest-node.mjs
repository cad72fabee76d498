// Installs the newest Node.js that the README names, to run benchmarks with it. The database module must be built for
// exactly that version. So both have a folder of their own, where a build finds them before those of the repository.
import { cpSync, readFileSync, rmSync } from 'node:fs'
import path from 'node:path'
import { isDatabaseBuilt } from '../first-run/database-module.mjs'
import { npm, root, run, Unable } from '../first-run/run.mjs'

const NEWEST = 24

const home = path.join(root, '.cache', `node-${NEWEST}`)
const modules = path.join(home, 'node_modules')
const system = process.platform === 'win32' ? 'win' : process.platform
const packageName = `node-${system}-${process.arch}`
const program = path.join(modules, packageName, 'bin', process.platform === 'win32' ? 'node.exe' : 'node')

const database = path.join(modules, 'better-sqlite3')

async function install() {
  const { version } = JSON.parse(
    readFileSync(path.join(root, 'node_modules/better-sqlite3/package.json'), 'utf8'),
  )
  const packages = [`${packageName}@${NEWEST}`, `better-sqlite3@${version}`]
  const options = ['--ignore-scripts', '--no-audit', '--no-fund', '--prefix', home]
  const script = `import { prepareDatabase } from './scripts/first-run/database-module.mjs'
    await prepareDatabase(${JSON.stringify(database)})`
  const done =
    (await npm(['install', ...options, ...packages])) &&
    (await run(program, ['--input-type=module', '-e', script]))
  if (done) return
  rmSync(home, { recursive: true, force: true })
  throw new Unable(`Node.js ${NEWEST} could not be installed; the reason stands above.`)
}

/**
 * Copies a build to the folder where it runs with that Node.js.
 * @param {string} build
 * @returns {Promise<{ node: string, build: string }>}
 */
export async function onNewestNode(build) {
  if (!isDatabaseBuilt(database)) await install()
  const copy = path.join(home, 'build')
  rmSync(copy, { recursive: true, force: true })
  cpSync(build, copy, { recursive: true })
  return { node: program, build: copy }
}

// Builds the application in a separate folder, so that tests disturb neither a running application nor each other.
import { mkdirSync, readdirSync, rmSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from '../build.mjs'

/** Inside the repository, so that the built programs find their packages in its node_modules. */
const builds = fileURLToPath(new URL('../../.cache/builds', import.meta.url))

/** @param {string} processId */
function isRunning(processId) {
  try {
    process.kill(Number(processId), 0)
    return true
  } catch {
    return false
  }
}

/**
 * Builds everything, developer pages included, and names the folder in `PELMORIA_BUILD`.
 * @returns {Promise<() => void>} removes it again
 */
export async function testBuild() {
  mkdirSync(builds, { recursive: true })
  for (const left of readdirSync(builds)) {
    if (!isRunning(left)) rmSync(path.join(builds, left), { recursive: true, force: true })
  }
  const folder = path.join(builds, String(process.pid))
  await build({ folder, forDevelopers: true })
  process.env.PELMORIA_BUILD = folder
  return () => rmSync(folder, { recursive: true, force: true })
}

// Creates a release in dist/: the archive, and the signed manifest that installations use to find it. See
// docs/releases.md.
import { copyFileSync, cpSync, existsSync, readFileSync, rmSync } from 'node:fs'
import path from 'node:path'
import { build } from './build.mjs'
import { giveUp, root, say } from './first-run/run.mjs'
import { pack } from './package/pack.mjs'
import { releaseSettings } from './package/release-settings.mjs'

async function makeRelease() {
  const { version } = JSON.parse(readFileSync(path.join(root, 'apps/desktop/package.json'), 'utf8'))
  const settings = releaseSettings(process.env, version)
  process.env.PELMORIA_DOWNLOAD_PAGE ||= settings.feed // the build inserts it into the pages

  const built = path.join(root, '.cache', 'release')
  rmSync(built, { recursive: true, force: true })
  await build({ folder: built })
  shipDaemon(process.env.PELMORIA_NETWORK_PROGRAM, built)
  shipDesktopControl(built)
  const { archive, manifest } = await pack(built, path.join(root, 'dist'), settings)
  say(`Publish these at ${settings.feed}, the manifest last:\n  ${archive}\n  ${manifest}`)
}

/**
 * The team network's daemon is built elsewhere, for one system. The application installs it from its resources.
 * @param {string | undefined} program
 * @param {string} built
 */
function shipDaemon(program, built) {
  if (!program)
    return say('PELMORIA_NETWORK_PROGRAM names no daemon program: this release has no team network.')
  copyFileSync(
    program,
    path.join(built, program.endsWith('.exe') ? 'pelmoria-network.exe' : 'pelmoria-network'),
  )
}

/**
 * Copies the desktop control program that a development build uses. It is built elsewhere.
 * @param {string} built
 */
function shipDesktopControl(built) {
  const folder = path.join('apps/desktop/build/bin', `${process.platform}-${process.arch}`, 'agent-desktop')
  if (!existsSync(path.join(root, folder)))
    return say(`There is no ${folder}: this release has no desktop control.`)
  cpSync(path.join(root, folder), path.join(built, 'agent-desktop'), { recursive: true })
}

await makeRelease().catch(giveUp)

// Creates the archive of a built application, and the signed manifest that announces it as an update.
import { createHash, createPublicKey, sign } from 'node:crypto'
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { build } from 'esbuild'
import { root, run, Unable } from '../first-run/run.mjs'
import { releaseLock } from './release-lock.mjs'

/** @typedef {import('./release-settings.mjs').ReleaseSettings} ReleaseSettings */

const MANIFEST = 'update.json'

/** The scripts that a release runs. Everything they import is packed too. */
const START_SCRIPTS = [
  'scripts/release/start.mjs',
  'scripts/release/prepare-update.mjs',
  'scripts/run-when-prepared.mjs',
]

/**
 * @param {string} built the folder of the built application
 * @param {string} out gets the archive and the manifest
 * @param {ReleaseSettings} settings
 */
export async function pack(built, out, settings) {
  const name = `pelmoria-${settings.version}.tar.gz`
  await mkdir(out, { recursive: true })
  const stage = await mkdtemp(path.join(out, 'stage-'))
  try {
    await createInstallation(path.join(stage, 'pelmoria'), built, settings)
    const options = { cwd: stage, env: { ...process.env, COPYFILE_DISABLE: '1' } } // keeps macOS from adding "._" files
    if (!(await run('tar', ['-c', '-z', '-f', `../${name}`, 'pelmoria'], options))) {
      throw new Unable('The archive could not be made; the reason stands above.')
    }
  } finally {
    await rm(stage, { recursive: true, force: true })
  }

  const archive = path.join(out, name)
  const bytes = await readFile(archive)
  const sha256 = createHash('sha256').update(bytes).digest('hex')
  // Native code is installed with the packages, so one archive works on every system.
  const file = { url: new URL(name, settings.feed).href, sha256, size: bytes.length }
  const manifest = path.join(out, MANIFEST)
  await writeJson(
    manifest,
    signManifest({ version: settings.version, files: { x64: file, arm64: file } }, settings.key),
  )
  return { archive, manifest }
}

/** @param {unknown} content @param {import('node:crypto').KeyObject} key */
export function signManifest(content, key) {
  const manifest = JSON.stringify(content)
  return { manifest, signature: sign(null, Buffer.from(manifest), key).toString('base64') }
}

/** @param {import('node:crypto').KeyObject} key a private key */
export const publicHalf = (key) =>
  createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64')

/**
 * Creates an installation with one version; see package-installer.ts in the application.
 * @param {string} installation
 * @param {string} built
 * @param {ReleaseSettings} settings
 */
async function createInstallation(installation, built, { version, feed, key }) {
  const folder = path.join(installation, 'versions', version)
  const resources = path.join(folder, 'resources')
  await cp(built, resources, { recursive: true, filter: (file) => !file.endsWith('.map') })
  const macFeed = new URL('/next/mac-update.json', feed).href
  await writeJson(path.join(resources, 'release.json'), { version, publicKey: publicHalf(key), macFeed })
  await writeFile(path.join(resources, 'app-update.yml'), `url: ${new URL(MANIFEST, feed)}\n`)

  const { packages } = JSON.parse(await readFile(path.join(root, 'package-lock.json'), 'utf8'))
  const { packageJson, lock } = releaseLock(packages)
  await writeJson(path.join(folder, 'package.json'), packageJson)
  await writeJson(path.join(folder, 'package-lock.json'), lock)
  for (const script of await withImports(START_SCRIPTS))
    await cp(path.join(root, script), path.join(folder, script))

  await cp(path.join(root, 'scripts/release/pelmoria.mjs'), path.join(installation, 'pelmoria.mjs'))
  await writeFile(path.join(installation, 'pelmoria.cmd'), '@node "%~dp0pelmoria.mjs" %*\r\n')
  await writeFile(path.join(installation, 'current'), `${version}\n`)
}

/** @param {string[]} scripts */
async function withImports(scripts) {
  const { metafile } = await build({
    absWorkingDir: root,
    entryPoints: scripts,
    outdir: '.',
    bundle: true,
    platform: 'node',
    format: 'esm',
    write: false,
    metafile: true,
  })
  return Object.keys(metafile.inputs)
}

/** @param {string} file @param {unknown} value */
const writeJson = (file, value) => writeFile(file, `${JSON.stringify(value, null, 2)}\n`)

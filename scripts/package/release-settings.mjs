import { createPrivateKey } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { Unable } from '../first-run/run.mjs'

/**
 * @typedef {object} ReleaseSettings
 * @property {string} version
 * @property {string} feed the https address of the folder that the archive and its manifest are published in
 * @property {import('node:crypto').KeyObject} key signs the manifest
 */

/**
 * @param {NodeJS.ProcessEnv} env
 * @param {string} version used unless PELMORIA_VERSION names another
 * @returns {ReleaseSettings}
 */
export function releaseSettings(env, version) {
  const { PELMORIA_VERSION, PELMORIA_UPDATE_FEED: feed = '', PELMORIA_UPDATE_KEY_FILE: keyFile } = env
  const released = PELMORIA_VERSION || version
  if (!/^\d+\.\d+\.\d+$/.test(released)) throw new Unable(`A version is three numbers, not "${released}".`)
  if (!feed.startsWith('https://') || !URL.canParse(feed)) {
    throw new Unable('Name the https address of the folder for releases in PELMORIA_UPDATE_FEED.')
  }
  return { version: released, feed: feed.replace(/\/*$/, '/'), key: readKey(keyFile) }
}

/** @param {string} [file] */
function readKey(file = '') {
  try {
    const key = createPrivateKey(readFileSync(file))
    if (key.asymmetricKeyType === 'ed25519') return key
  } catch {
    // The error below covers this, and keys of the wrong type.
  }
  throw new Unable(
    'Name the file of a private Ed25519 key in PELMORIA_UPDATE_KEY_FILE. To make one: openssl genpkey -algorithm ed25519 -out FILE',
  )
}

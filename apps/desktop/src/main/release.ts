import { readFileSync } from 'node:fs'
import path from 'node:path'

/** The settings that `npm run package` writes into a release. */
export interface Release {
  version: string
  /** The publisher's Ed25519 key, as base64 of its DER form. */
  publicKey: string
  /** The address of the manifest for macOS bundles. */
  macFeed: string
}

/** Undefined for a build that was not packaged. */
export const readRelease = (resources: string): Release | undefined => {
  try {
    return JSON.parse(readFileSync(path.join(resources, 'release.json'), 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

/** The script that starts this build. A release is in versions/VERSION/resources, below its launcher. */
export const executableOf = (resources: string, packaged: boolean): string =>
  path.resolve(resources, packaged ? '../../../pelmoria.mjs' : 'main.mjs')

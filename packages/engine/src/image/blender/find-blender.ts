/*
 * Looks for Blender on the PATH first and then in the usual install folders of the platform, and
 * returns the first file that exists. Environment, platform and file access can all be replaced,
 * so the search for one system can run on another.
 */
import { readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { posix, win32 } from 'node:path'
import { isFile } from '../../agents'
import { byName } from '../../core'
import { programOnPath } from '../program-on-path'

export interface SearchedPlaces {
  env?: NodeJS.ProcessEnv
  platform?: NodeJS.Platform
  exists?(file: string): boolean
  home?: string
  /** Lists the names in a folder. */
  list?(folder: string): string[]
}

const namesIn = (folder: string): string[] => {
  try {
    return readdirSync(folder)
  } catch {
    return [] // It does not exist, as on most PCs.
  }
}

/** Where installers and package managers put Blender. */
const usualPlaces = ({ env, platform, home, list }: Required<SearchedPlaces>): string[] => {
  if (platform === 'darwin') {
    const application = 'Applications/Blender.app/Contents/MacOS/Blender'
    return [posix.join('/', application), posix.join(home, application)]
  }
  if (platform === 'win32') {
    // An unset variable is skipped. The fixed folder covers an environment without them; searching
    // the same root twice changes nothing.
    return [env.ProgramFiles, env['ProgramFiles(x86)'], 'C:\\Program Files'].flatMap((root) => {
      if (!root) return []
      const folder = win32.join(root, 'Blender Foundation')
      const versions = list(folder).filter((name) => /^blender( \d+(\.\d+)*)?$/i.test(name))
      // Swapped arguments sort downwards: 4.10, 4.2, 3.6, then a plain "Blender".
      const newestFirst = versions.sort((a, b) => byName(b, a))
      return newestFirst.map((name) => win32.join(folder, name, 'blender.exe'))
    })
  }
  return ['/snap/bin/blender', '/usr/bin/blender', '/usr/local/bin/blender']
}

/** The Blender program of this PC, or null. */
export const findBlender = (options: SearchedPlaces = {}): string | null => {
  // Options come last to override the defaults, so one passed explicitly as undefined would
  // replace its default too.
  const places = {
    env: process.env,
    platform: process.platform,
    exists: isFile,
    home: homedir(),
    list: namesIn,
    ...options,
  }
  const { env, platform, exists } = places
  return programOnPath('blender', env, platform, exists) ?? usualPlaces(places).find(exists) ?? null
}

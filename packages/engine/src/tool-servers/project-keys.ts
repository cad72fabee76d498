import { readFileSync } from 'node:fs'
import path from 'node:path'
import { checkoutOf } from '../core'

/** The keys under which the Claude program may store the settings of a folder. */
export const projectKeys = (folder: string, platform: NodeJS.Platform = process.platform): string[] => {
  const fullPath = path.resolve(folder)
  const checkout = checkoutOf(fullPath)
  const main = checkout === undefined ? undefined : mainRootOf(checkout)
  const keys = [checkout, folder, fullPath, main]
    .filter((place) => place !== undefined)
    .flatMap((place) => [place, place.normalize('NFC')])
    .flatMap((key) => (platform === 'win32' ? [key, key.replaceAll('\\', '/')] : key))
  return [...new Set(keys)]
}

/** The main checkout of a linked work tree; undefined for any other folder. */
export const mainRootOf = (root: string): string | undefined => {
  try {
    const [, gitFolder = ''] = /^gitdir:(.*)$/m.exec(readFileSync(path.join(root, '.git'), 'utf8')) ?? []
    if (!gitFolder.trim()) return undefined
    const own = path.resolve(root, gitFolder.trim())
    const shared = path.resolve(own, readFileSync(path.join(own, 'commondir'), 'utf8').trim())
    const main = path.dirname(shared)
    return main === root ? undefined : main
  } catch {
    return undefined // a normal checkout, or a damaged one
  }
}

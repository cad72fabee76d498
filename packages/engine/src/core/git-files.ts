// Reads git's own files, because running git for each of many projects is slow.
import { statSync } from 'node:fs'
import path from 'node:path'
import { readIfPresent } from './read-if-present'

/** A text that changes with the file. Empty if the file does not exist. */
export const fileVersion = (file: string): string => {
  const stats = statSync(file, { throwIfNoEntry: false })
  return stats ? [stats.mtimeMs, stats.size, stats.ino].join(' ') : ''
}

/** The git folder of this checkout, and the one it shares with the repository's other work trees. */
export const gitFolders = (checkout: string): { own: string; shared: string } => {
  const link = path.join(checkout, '.git')
  if (statSync(link).isDirectory()) return { own: link, shared: link }
  const own = path.resolve(checkout, /^gitdir: (.*)/.exec(String(readIfPresent(link)))?.[1] ?? '')
  return {
    own,
    shared: path.resolve(own, readIfPresent(path.join(own, 'commondir'))?.toString().trim() ?? ''),
  }
}

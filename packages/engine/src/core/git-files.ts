// Git's own files. Starting git again and again for each of many projects would hold up the engine.
import { statSync } from 'node:fs'
import path from 'node:path'
import { readIfPresent } from './read-if-present'

/** Changes with the file; empty where there is none. */
export const fileVersion = (file: string): string => {
  const stats = statSync(file, { throwIfNoEntry: false })
  return stats ? [stats.mtimeMs, stats.size, stats.ino].join(' ') : ''
}

/** Where git keeps what a checkout has for itself, and what it shares with the repository's other work trees. */
export const gitFolders = (checkout: string): { own: string; shared: string } => {
  const link = path.join(checkout, '.git')
  if (statSync(link).isDirectory()) return { own: link, shared: link }
  const own = path.resolve(checkout, /^gitdir: (.*)/.exec(String(readIfPresent(link)))?.[1] ?? '')
  return {
    own,
    shared: path.resolve(own, readIfPresent(path.join(own, 'commondir'))?.toString().trim() ?? ''),
  }
}

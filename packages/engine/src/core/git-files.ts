// Reads git's own files, because running git for each of many projects is slow.
import { readFileSync, realpathSync, statSync } from 'node:fs'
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

/**
 * The git folder of the repository to which a linked worktree belongs; null for any other folder. Both must name each
 * other, since anybody can write a file ".git" that points to another repository.
 */
export const linkedRepository = (worktree: string): string | null => {
  try {
    const link = path.join(worktree, '.git')
    const [, target = ''] = /^gitdir:(.*)/.exec(readFileSync(link, 'utf8')) ?? []
    const own = path.resolve(worktree, target.trim())
    const backLink = path.resolve(own, readFileSync(path.join(own, 'gitdir'), 'utf8').trim())
    const [worktrees, repository] = [path.dirname(own), path.dirname(path.dirname(own))]
    return path.basename(worktrees) === 'worktrees' && realpathSync(backLink) === realpathSync(link)
      ? repository
      : null
  } catch {
    return null // in an ordinary checkout ".git" is a folder
  }
}

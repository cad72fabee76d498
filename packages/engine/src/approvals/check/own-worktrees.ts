import { existsSync } from 'node:fs'
import path from 'node:path'
import { checkoutOf, gitFolders, linkedRepository } from '../../core'
import type { PcPaths } from './pc-paths'

// Threads that change files work in a git worktree of their own, mostly beside the project's folder.

/**
 * For a file in another worktree of the conversation's repository, the same file in the conversation's own checkout. Any
 * other path is returned as it is.
 */
export const inOwnCheckout = (file: string, cwd: string, paths: PcPaths): string => {
  const worktree = checkoutOf(file)
  const repository = worktree && linkedRepository(worktree)
  const own = repository && checkoutOf(paths.real(cwd))
  if (!own || paths.real(gitFolders(own).shared) !== paths.real(repository)) return file
  return path.join(own, path.relative(worktree, file))
}

/** Whether the path lies in the conversation's folder, or at the same place in another worktree of its repository. */
export const isOwnWork = (written: string, cwd: string, paths: PcPaths): boolean =>
  paths.inside(cwd, written) ||
  paths
    .resolveAll(cwd, written)
    .every((file) => paths.contains(paths.real(cwd), inOwnCheckout(file, cwd, paths)))

/**
 * Whether a new worktree may be made there: beside the conversation's checkout, or in a folder for worktrees, such as
 * ".worktrees", in the checkout or beside it.
 */
export const isWorktreePlace = (folder: string, cwd: string, paths: PcPaths): boolean => {
  const own = checkoutOf(paths.real(cwd))
  const place = paths.real(folder)
  if (!own || existsSync(place) || path.basename(place).startsWith('.')) return false
  const [parent, beside] = [path.dirname(place), path.dirname(own)]
  return parent === beside || (parent.endsWith('trees') && [own, beside].includes(path.dirname(parent)))
}

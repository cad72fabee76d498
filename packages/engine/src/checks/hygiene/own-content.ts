// Finds what git status does not show but would be lost if its folder were deleted.
import { lstat, readdir } from 'node:fs/promises'
import path from 'node:path'
import { isWithin } from '../../core'
import { gitOutput } from './git'
import { worktrees } from './git-lists'
import { real } from './usage'

const CHECKOUT = ['.git', '.hg', '.jj']
const BARE = ['HEAD', 'objects', 'refs']

/** How many files are looked at at once: one at a time is slow, and too many would hold up other file operations. */
const FILE_BATCH = 100

const isAnyChanged = async (files: string[], since: number): Promise<boolean> => {
  for (let at = 0; at < files.length; at += FILE_BATCH) {
    const found = await Promise.all(files.slice(at, at + FILE_BATCH).map((file) => lstat(file)))
    if (found.some(({ mtimeMs }) => mtimeMs > since)) return true
  }
  return false
}

/**
 * Whether the folder contains a repository, or anything that was changed after `since`. Searches level by level, since
 * a build changes the upper folders of its cache. Does not follow links. Rejects if a folder cannot be read.
 */
const hasRepositoryOrChange = async (top: string, since?: number): Promise<boolean> => {
  const folders = [top]
  for (const dir of folders) {
    const entries = await readdir(dir, { withFileTypes: true })
    const names = new Set(entries.map(({ name }) => name))
    if (dir !== top && CHECKOUT.some((name) => names.has(name))) return true
    if (BARE.every((name) => names.has(name))) return true
    const files = [dir, ...[...names].map((name) => path.join(dir, name))]
    if (since !== undefined && (await isAnyChanged(files, since))) return true
    for (const entry of entries) if (entry.isDirectory()) folders.push(path.join(dir, entry.name))
  }
  return false
}

/**
 * Whether a folder contains another repository or work tree, or anything that was changed after `since`. Web sites are
 * often published from a work tree in "dist". `main` is the real path of the folder's main work tree. Null if unknown.
 */
export const hasOwnContent = async (dir: string, main: string, since?: number): Promise<boolean | null> => {
  const list = await worktrees(dir)
  // Another repository may have replaced the folder since `main` was read.
  if (!list || (await real(list[0].path)) !== main) return null
  const outer = await real(dir)
  const paths = await Promise.all(list.map((tree) => real(tree.path)))
  if (paths.some((one) => one !== outer && isWithin(outer, one))) return true
  return hasRepositoryOrChange(outer, since).catch(() => null)
}

/**
 * Options with which git lists all references of one work tree: the shared branches and tags, and its own HEAD and
 * reflog.
 */
const REFERENCE_OPTIONS = ['--single-worktree', '--all', '--reflog']
/** How many commits are passed in one command. */
const BATCH = 500

const referencedCommits = async (dir: string, ...more: string[]): Promise<string[]> => {
  const args = ['rev-list', '--no-walk', '--ignore-missing', ...REFERENCE_OPTIONS, ...more, '--']
  return (await gitOutput(args, dir))?.trim().split('\n') ?? []
}

/** Whether removing a linked work tree would lose commits that the main one cannot reach. Null if unknown. */
export const wouldLoseCommits = async (root: string, main: string): Promise<boolean | null> => {
  const own = await referencedCommits(root, 'ORIG_HEAD')
  const shared = new Set(await referencedCommits(main))
  if (own.length === 0 || shared.size === 0) return null
  const rest = own.filter((commit) => !shared.has(commit))
  while (rest.length > 0) {
    const args = ['rev-list', '--max-count=1', ...rest.splice(0, BATCH), '--not', ...REFERENCE_OPTIONS, '--']
    const lost = await gitOutput(args, main)
    if (lost !== '') return lost === null ? null : true
  }
  return false
}

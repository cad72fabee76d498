// Clears the Rust build caches of a work tree.
import { lstat, readdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { ignoredStatus } from './git-lists'
import { canDeleteFolder, isIdleCache } from './judge'

const CACHE = /(^|\/)target\/$/
/**
 * Matches the folder that an interrupted `clearCache` left behind. If only ignored files remain there, git lists the
 * files instead of the folder.
 */
const TRASH = /^(?:.*?\/)??target\.pelmoria-trash-\d+(?=\/)/

/**
 * Does not follow links. Deletes one entry at a time: `rm` starts all deletions at once, and other file operations
 * would wait.
 */
const deleteFolder = async (dir: string): Promise<void> => {
  if ((await lstat(dir)).isDirectory()) {
    for (const name of await readdir(dir)) await deleteFolder(path.join(dir, name))
  }
  await rm(dir, { recursive: true, force: true })
}

/** Renames the folder first, so that no build finds half a cache. */
const clearCache = async (dir: string): Promise<void> => {
  const trash = `${dir}.pelmoria-trash-${Date.now()}`
  await rename(dir, trash)
  await deleteFolder(trash)
}

const ignoreError = () => {}

/**
 * Deletes the idle caches of a work tree, and what earlier interrupted runs left of them. Checks each folder right
 * before deleting it. Returns the number of deleted caches. The next run retries what fails. `main` is the real path of
 * the main work tree.
 */
export const clearCaches = async (root: string, main: string): Promise<number> => {
  const { ignored = [], untracked = [] } = (await ignoredStatus(root)) ?? {}
  let cleared = 0
  for (const folder of ignored.filter((entry) => CACHE.test(entry)).map((entry) => entry.slice(0, -1))) {
    if (!(await isIdleCache(root, folder, main))) continue
    await clearCache(path.join(root, folder)).then(() => cleared++, ignoreError)
  }
  for (const folder of new Set([...untracked, ...ignored].flatMap((entry) => TRASH.exec(entry) ?? []))) {
    if (await canDeleteFolder(root, folder, main))
      await deleteFolder(path.join(root, folder)).catch(ignoreError)
  }
  return cleared
}

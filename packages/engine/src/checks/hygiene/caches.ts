// Rust build caches: finding the idle ones, and clearing them.
import { existsSync } from 'node:fs'
import { lstat, readdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { gitOutput } from './git'
import { holdsWorktree, ignoredStatus } from './git-lists'
import { busy, real, type UsageSnapshot } from './usage'

const CACHE_IDLE_MS = 3 * 24 * 3_600_000
const CACHE = /(^|\/)target\/$/
/** What an interrupted clear leaves behind. Once only ignored files are left in it, git lists those instead. */
const TRASH = /^(?:.*?\/)??target\.pelmoria-trash-\d+(?=\/)/

/** A link to a folder is none. */
const isFolder = async (dir: string) => (await lstat(dir).catch(() => null))?.isDirectory() === true

const entriesOf = (dir: string) => readdir(dir, { withFileTypes: true }).catch(() => [])

/** The last change near the top of a cache: of folders three levels down, and of files two. */
const newest = async (dir: string, depth = 3): Promise<number> => {
  let last = (await lstat(dir)).mtimeMs
  if (depth === 0) return last
  for (const entry of await entriesOf(dir)) {
    if (!entry.isDirectory() && depth < 2) continue
    const time = await newest(path.join(dir, entry.name), entry.isDirectory() ? depth - 1 : 0).catch(() => 0)
    last = Math.max(last, time)
  }
  return last
}

const nothingTracked = async (root: string, relative: string) =>
  (await gitOutput(['ls-files', '--', relative], root)) === ''

const idleCache = async (root: string, relative: string, snapshot: UsageSnapshot): Promise<boolean> => {
  const dir = path.join(root, relative)
  return (
    (await isFolder(dir)) &&
    existsSync(path.join(path.dirname(dir), 'Cargo.toml')) &&
    existsSync(path.join(dir, 'CACHEDIR.TAG')) &&
    (await gitOutput(['check-ignore', '-q', '--', relative], root)) !== null &&
    (await nothingTracked(root, relative)) &&
    (await busy(await real(root), snapshot, true)) === false &&
    snapshot.now - (await newest(dir)) > CACHE_IDLE_MS &&
    (await holdsWorktree(dir)) === false
  )
}

/** A work tree's idle caches and the leftovers of interrupted clears, as absolute paths. */
export const caches = async (root: string, snapshot: UsageSnapshot) => {
  const { ignored = [], untracked = [] } = (await ignoredStatus(root)) ?? {}
  const idle: string[] = []
  for (const folder of ignored.filter((entry) => CACHE.test(entry)).map((entry) => entry.slice(0, -1))) {
    if (await idleCache(root, folder, snapshot)) idle.push(path.join(root, folder))
  }
  const trash: string[] = []
  for (const folder of new Set([...untracked, ...ignored].flatMap((entry) => TRASH.exec(entry) ?? []))) {
    if (await nothingTracked(root, folder)) trash.push(path.join(root, folder))
  }
  return { idle, trash }
}

/** Follows no link. One entry at a time: `rm` alone starts on all at once, and other file work waits behind them. */
export const deleteFolder = async (dir: string): Promise<void> => {
  if (await isFolder(dir)) {
    for (const { name } of await entriesOf(dir)) await deleteFolder(path.join(dir, name))
  }
  await rm(dir, { recursive: true, force: true })
}

/** Renames first, so that no build finds half a cache. */
export const clearCache = async (dir: string, now: number): Promise<void> => {
  const trash = `${dir}.pelmoria-trash-${now}`
  await rename(dir, trash)
  await deleteFolder(trash)
}

// Decides what can be deleted without loss: a linked work tree, a build cache, or what an interrupted deletion has left
// of a cache. Used before the offer and again before the deletion. If anything is unknown, the answer is to keep it.
import { existsSync } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import path from 'node:path'
import { LESSONS, noLink } from '../../lessons'
import { gitOutput } from './git'
import { ignoredStatus, status, type Worktree } from './git-lists'
import { lastGitWrite } from './last-write'
import { hasOwnContent, wouldLoseCommits } from './own-content'
import type { KeepReason } from './texts'
import { busy, isCacheInUse, processes, real, type UsageSnapshot } from './usage'

const RECENT_MS = 7 * 24 * 3_600_000
const CACHE_IDLE_MS = 3 * 24 * 3_600_000
const REBUILDABLE = [
  'node_modules',
  'target',
  'dist',
  'out',
  '.next',
  'graphify-out',
  '__pycache__',
  '.tlc-out',
]
/**
 * Files in a work tree's git folder during an unfinished operation. "sequencer" belongs to a cherry-pick or revert of
 * several commits, which has a HEAD file only at times.
 */
const IN_PROGRESS =
  /^(?:rebase-merge|rebase-apply|sequencer|(?:MERGE|CHERRY_PICK|REVERT)_HEAD|(?:BISECT|NOTES_MERGE)_.+|.+\.lock)$/

/** `lessons`: untracked lesson files, which must first move to the main work tree. */
type WorktreeVerdict = { ok: true; lessons: string[] } | { ok: false; why: KeepReason }

export const keepBecause = (why: KeepReason) => ({ ok: false, why }) as const

/** Whether an ignored entry is a folder that a build creates again. */
const rebuildable = (entry: string) => entry.endsWith('/') && REBUILDABLE.includes(path.posix.basename(entry))

/**
 * In the output of `ls-files -s -v -z`: a file marked skip-worktree or assume-unchanged. git status does not show its
 * changes.
 */
const HIDDEN = /(?:^|\0)[Sa-z] /
/** A submodule in the output of `ls-files -s -v -z`. */
const SUBMODULE = /(?:^|\0). 160000 /
/**
 * Files that git compares only after a filter, such as notebooks without their results, so their full content exists
 * only here. LFS files are left out: git stores them completely.
 */
const FILTERED = [':(exclude,attr:!filter)', ':(exclude,attr:filter=lfs)']

const lessonFile = (file: string) => file.startsWith(LESSONS) && /^[^/]+$/.test(file.slice(LESSONS.length))

/** Why the work tree may still be in use; null if it is not. */
const whyActive = async (root: string, snapshot: UsageSnapshot): Promise<KeepReason | null> => {
  const used = await busy(root, snapshot)
  if (used !== false) return used ? 'busy' : 'unknown'
  const gitDir = (await gitOutput(['rev-parse', '--absolute-git-dir'], root))?.trim()
  const entries = gitDir && (await readdir(gitDir).catch(() => null))
  if (!gitDir || !entries) return 'unknown'
  if (entries.some((name) => IN_PROGRESS.test(name))) return 'operation'
  // The folder "modules" remains from a branch that had submodules.
  if (existsSync(path.join(root, '.gitmodules')) || entries.includes('modules')) return 'submodule'
  const last = await lastGitWrite(gitDir)
  if (last === 0) return 'unknown'
  return snapshot.now - last <= RECENT_MS ? 'recent' : null
}

/** Why git status may not show all changes; null if it does. */
const whyHidden = async (root: string): Promise<KeepReason | null> => {
  const files = await gitOutput(['ls-files', '-s', '-v', '-z'], root)
  const filtered = await gitOutput(['ls-files', '--', ...FILTERED], root)
  if (files === null || filtered === null) return 'unknown'
  if (SUBMODULE.test(files)) return 'submodule'
  return HIDDEN.test(files) || filtered !== '' ? 'hidden' : null
}

/** Why the untracked files must be kept. Null if all of them are lessons that can move to the main work tree. */
const whyUnmovable = async (root: string, main: string, files: string[]): Promise<KeepReason | null> => {
  if (files.length === 0) return null
  if (!files.every((file) => lessonFile(file) && noLink(root, file) && noLink(main, file))) return 'untracked'
  // `main` may be a bare repository, where nobody would read the lessons.
  if ((await gitOutput(['rev-parse', '--is-inside-work-tree'], main))?.trim() !== 'true') return 'untracked'
  return files.some((file) => existsSync(path.join(main, file))) ? 'lesson-clash' : null
}

/** Whether the work tree has commits that would be lost or that no remote has. Null if unknown. */
const hasUnsavedCommits = async (root: string, main: string): Promise<boolean | null> => {
  const unpushed = await gitOutput(['rev-list', '--count', 'HEAD', '--not', '--remotes'], root)
  if (unpushed === null) return null
  return unpushed.trim() !== '0' || wouldLoseCommits(root, main)
}

/** Decides by the work tree's files and commits. The only untracked files allowed are lessons, which can be moved. */
const judgeContent = async (root: string, main: string): Promise<WorktreeVerdict> => {
  const files = await status(root)
  if (!files) return keepBecause('unknown')
  if (files.changed > 0) return keepBecause('changed')
  const why = (await whyHidden(root)) ?? (await whyUnmovable(root, main, files.untracked))
  if (why) return keepBecause(why)
  const ignored = (await ignoredStatus(root))?.ignored
  if (!ignored) return keepBecause('unknown')
  if (!ignored.every(rebuildable)) return keepBecause('ignored')
  const unpushed = await hasUnsavedCommits(root, main)
  if (unpushed !== false) return keepBecause(unpushed ? 'unpushed' : 'unknown')
  const nested = await hasOwnContent(root, main)
  if (nested !== false) return keepBecause(nested ? 'ignored' : 'unknown')
  return { ok: true, lessons: files.untracked }
}

/** Decides whether a work tree can be removed. `main` is the real path of the main work tree. */
export const judge = async (
  tree: Worktree,
  main: string,
  snapshot: UsageSnapshot,
): Promise<WorktreeVerdict> => {
  if (tree.main) return keepBecause('unknown')
  if (tree.locked) return keepBecause('locked')
  if (tree.prunable || !existsSync(tree.path)) return keepBecause('missing')
  const root = await real(tree.path)
  const active = await whyActive(root, snapshot)
  return active ? keepBecause(active) : judgeContent(root, main)
}

/**
 * Whether a cache folder of a work tree can be deleted without asking: git tracks none of its files, and nobody uses
 * it or has changed it after `since`. `main` is the real path of the main work tree.
 */
export const canDeleteFolder = async (
  root: string,
  relative: string,
  main: string,
  since?: number,
): Promise<boolean> => {
  const dir = path.join(root, relative)
  if (!(await lstat(dir).catch(() => null))?.isDirectory()) return false // also excludes a link to a folder
  if ((await gitOutput(['ls-files', '--', relative], root)) !== '') return false
  if ((await hasOwnContent(dir, main, since)) !== false) return false
  const procs = await processes()
  return procs !== null && !isCacheInUse(await real(root), await real(dir), procs)
}

/** Whether the folder is a Rust build cache that nobody has used for days. */
export const isIdleCache = async (root: string, relative: string, main: string): Promise<boolean> => {
  const dir = path.join(root, relative)
  return (
    existsSync(path.join(path.dirname(dir), 'Cargo.toml')) &&
    existsSync(path.join(dir, 'CACHEDIR.TAG')) &&
    (await gitOutput(['check-ignore', '-q', '--', relative], root)) !== null &&
    (await canDeleteFolder(root, relative, main, Date.now() - CACHE_IDLE_MS))
  )
}

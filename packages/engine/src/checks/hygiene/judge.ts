// Decides whether a linked work tree can go without loss. Whatever cannot be known keeps it.
import { existsSync } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import path from 'node:path'
import { LESSONS, noLink } from '../../lessons'
import { gitOutput } from './git'
import { holdsWorktree, ignoredStatus, status, type Worktree, worktrees } from './git-lists'
import type { KeepReason, Kept } from './texts'
import { busy, real, type UsageSnapshot } from './usage'

const RECENT_MS = 7 * 24 * 3_600_000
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
const IN_PROGRESS = [
  'rebase-merge',
  'rebase-apply',
  'MERGE_HEAD',
  'CHERRY_PICK_HEAD',
  'REVERT_HEAD',
  'BISECT_LOG',
]

/** `lessons`: its untracked lesson files, which must move to the main work tree first. */
type WorktreeVerdict = { ok: true; lessons: string[] } | { ok: false; why: KeepReason }

export interface WorktreeSurvey {
  /** The real path of the main work tree. */
  main: string
  list: Worktree[]
  removable: (Worktree & { lessons: number })[]
  kept: Kept
}

export const keep = (why: KeepReason) => ({ ok: false, why }) as const

const rebuildable = (entry: string) => entry.endsWith('/') && REBUILDABLE.includes(path.posix.basename(entry))

/** Whether `ls-files -v -z` tags a file as skip-worktree or assume-unchanged, whose changes no status shows. */
const hiddenChanges = (output: string) => /(?:^|\0)[Sa-z][^\0]{2}/.test(output)

const lessonFile = (file: string) => file.startsWith(LESSONS) && /^[^/]+$/.test(file.slice(LESSONS.length))

const modified = (file: string): Promise<number> =>
  stat(file).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  )

/** The time of the last entry, since git's garbage collection rewrites the file. */
const lastReflog = async (file: string): Promise<number> => {
  const log = (await readFile(file, 'utf8').catch(() => '')).trimEnd()
  const [, seconds] = /> (\d+) [+-]\d{4}(?:\t|$)/.exec(log.slice(log.lastIndexOf('\n') + 1)) ?? []
  return seconds ? Number(seconds) * 1000 : modified(file)
}

/** A reason to think that someone still works with it. */
const whyActive = async (root: string, snapshot: UsageSnapshot): Promise<KeepReason | null> => {
  const used = await busy(root, snapshot, false)
  if (used !== false) return used ? 'busy' : 'unknown'
  const gitDir = (await gitOutput(['rev-parse', '--absolute-git-dir'], root))?.trim()
  if (!gitDir) return 'unknown'
  if (IN_PROGRESS.some((name) => existsSync(path.join(gitDir, name)))) return 'operation'
  if (existsSync(path.join(root, '.gitmodules'))) return 'submodule'
  const last = Math.max(
    await modified(path.join(gitDir, 'HEAD')),
    await modified(path.join(gitDir, 'index')),
    await lastReflog(path.join(gitDir, 'logs', 'HEAD')),
  )
  if (last === 0) return 'unknown'
  return snapshot.now - last <= RECENT_MS ? 'recent' : null
}

/** Null when all untracked files are lessons that can move to the main work tree. */
const whyUnmovable = async (root: string, main: string, files: string[]): Promise<KeepReason | null> => {
  if (files.length === 0) return null
  if (!files.every((file) => lessonFile(file) && noLink(root, file) && noLink(main, file))) return 'untracked'
  // The first entry may be a bare repository, where nobody would read them.
  if ((await gitOutput(['rev-parse', '--is-inside-work-tree'], main))?.trim() !== 'true') return 'untracked'
  return files.some((file) => existsSync(path.join(main, file))) ? 'lesson-clash' : null
}

const judgeContent = async (root: string, main: string): Promise<WorktreeVerdict> => {
  const files = await status(root)
  if (!files) return keep('unknown')
  if (files.changed > 0) return keep('changed')
  const tagged = await gitOutput(['ls-files', '-v', '-z'], root)
  if (tagged === null) return keep('unknown')
  if (hiddenChanges(tagged)) return keep('hidden')
  const unmovable = await whyUnmovable(root, main, files.untracked)
  if (unmovable) return keep(unmovable)
  const ignored = (await ignoredStatus(root))?.ignored
  if (!ignored) return keep('unknown')
  if (!ignored.every(rebuildable)) return keep('ignored')
  // A site is often published from a work tree in "dist".
  const nested = ignored.length > 0 && (await holdsWorktree(root))
  if (nested !== false) return keep(nested ? 'ignored' : 'unknown')
  const unpushed = await gitOutput(['rev-list', '--count', 'HEAD', '--not', '--remotes'], root)
  if (unpushed === null) return keep('unknown')
  return unpushed.trim() === '0' ? { ok: true, lessons: files.untracked } : keep('unpushed')
}

/** `main` is the real path of the main work tree. */
export const judge = async (
  tree: Worktree,
  main: string,
  snapshot: UsageSnapshot,
): Promise<WorktreeVerdict> => {
  if (tree.main) return keep('unknown')
  if (tree.locked) return keep('locked')
  if (tree.prunable || !existsSync(tree.path)) return keep('missing')
  const root = await real(tree.path)
  const active = await whyActive(root, snapshot)
  return active ? keep(active) : judgeContent(root, main)
}

/** Judges every linked work tree of the folder's repository, one after another. Null outside a repository. */
export const survey = async (dir: string, snapshot: UsageSnapshot): Promise<WorktreeSurvey | null> => {
  const list = await worktrees(dir)
  if (!list) return null
  const found: WorktreeSurvey = { main: await real(list[0].path), list, removable: [], kept: {} }
  for (const tree of list.slice(1)) {
    const verdict = await judge(tree, found.main, snapshot)
    if (verdict.ok) found.removable.push({ ...tree, lessons: verdict.lessons.length })
    else found.kept[verdict.why] = (found.kept[verdict.why] ?? 0) + 1
  }
  return found
}

import { constants, copyFile, mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { gitOutput } from './git'
import { status, worktrees } from './git-lists'
import { judge, keepBecause } from './judge'
import type { KeepReason } from './texts'
import { real, type UsageSnapshot } from './usage'

/** Returns false if the copy fails, as when the file already exists in the main work tree. */
const moveLesson = async (file: string, root: string, main: string): Promise<boolean> => {
  const target = path.join(main, file)
  try {
    await mkdir(path.dirname(target), { recursive: true })
    await copyFile(path.join(root, file), target, constants.COPYFILE_EXCL)
  } catch {
    return false
  }
  await rm(path.join(root, file))
  return true
}

/**
 * Removes a linked work tree if `judge` still allows it. Its branch stays, and its lessons move to the main work tree.
 */
export const removeWorktree = async (
  main: string,
  folder: string,
  snapshot: UsageSnapshot,
): Promise<{ ok: true; lessons: number } | { ok: false; why: KeepReason }> => {
  const [first, ...linked] = (await worktrees(main)) ?? []
  const root = await real(folder)
  const linkedRoots = await Promise.all(linked.map(({ path }) => real(path)))
  const tree = linked[linkedRoots.indexOf(root)]
  if (!first || !tree) return keepBecause('missing')
  const mainDir = await real(first.path)
  const verdict = await judge(tree, mainDir, snapshot)
  if (!verdict.ok) return verdict
  for (const file of verdict.lessons) {
    if (!(await moveLesson(file, root, mainDir))) return keepBecause('lesson-clash')
  }
  // Do not run "worktree prune" afterwards: it would also remove the data of work trees on an unplugged disk.
  const removed = await gitOutput(['worktree', 'remove', root], mainDir)
  if (removed !== null) return { ok: true, lessons: verdict.lessons.length }
  return keepBecause((await status(root))?.untracked.length ? 'untracked' : 'unknown')
}

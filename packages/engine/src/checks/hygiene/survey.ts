import { type Worktree, worktrees } from './git-lists'
import { judge } from './judge'
import type { Kept } from './texts'
import { real, type UsageSnapshot } from './usage'

export interface WorktreeSurvey {
  /** The real path of the main work tree. */
  main: string
  list: Worktree[]
  removable: (Worktree & { lessons: number })[]
  kept: Kept
}

/** Judges every linked work tree of the folder's repository, one after the other. Returns null outside a repository. */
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

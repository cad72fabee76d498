/*
 * Goes through the projects' repositories, clears idle build caches without asking, and offers
 * work trees that can go on a card. `survey` judges the work trees first; free space measured
 * before and after clearing decides whether the result is worth a message. A run does not wait for
 * its cards: removal goes on in the background, and `removeWorktree` judges each approved tree
 * again with fresh usage. `onCard` links the runs, and remembered keys hold back declined offers
 * and repeated warnings. Low space is checked last, once for each volume.
 */
import { existsSync } from 'node:fs'
import { stat, statfs } from 'node:fs/promises'
import { fields } from '@pelmoria/contract'
import { wakeDrive } from '../../core'
import type { CheckContext } from '../check-definition'
import { clearCaches } from './caches'
import type { Worktree } from './git-lists'
import { removeWorktree } from './remove-worktree'
import { survey, type WorktreeSurvey } from './survey'
import { HYGIENE_COPY as COPY, type Kept, keptLine } from './texts'
import { processes, type UsageSnapshot } from './usage'

const REPORT_MIN_BYTES = 1024 ** 3
const LOW_SHARE = 0.1

/** The space of the folder's volume in bytes; null if it cannot be read. */
const diskSpace = async (dir: string) => {
  try {
    // `bavail` leaves out blocks reserved for the system, so it is what ordinary programs can
    // still use.
    const { bavail, blocks, bsize } = await statfs(dir)
    return { free: bavail * bsize, total: blocks * bsize, dev: (await stat(dir)).dev }
  } catch {
    return null
  }
}

/** Reads what processes, conversations and projects use now. */
const usageNow = async ({ foldersInUse, projects }: CheckContext): Promise<UsageSnapshot> => ({
  // The system's clock, since this is compared with the times of files.
  now: Date.now(),
  procs: await processes(),
  inUse: foldersInUse ? [...foldersInUse(), ...projects().map(({ dir }) => dir)] : null,
})

/** Contains the HEAD, so that a declined work tree is offered again after its HEAD has changed. */
const keyOf = ({ path, head }: Worktree) => `wt:${path}:${head ?? ''}`

/**
 * Drops empty strings too, so the result is '' if there is nothing to say.
 */
const joinLines = (...lines: (string | false | null)[]) => lines.filter(Boolean).join('\n')

const offerLines = (offer: WorktreeSurvey['removable']): string =>
  joinLines(
    COPY.offer(offer.length),
    ...offer.map(({ path, branch, lessons }) =>
      COPY.offered(path, branch?.replace(/^refs\/heads\//, ''), lessons),
    ),
  )

interface RemovalCard {
  project: string
  main: string
  offer: Worktree[]
  summary: string
}

const removeWithConsent = async (
  context: CheckContext,
  onCard: Set<string>,
  card: RemovalCard,
): Promise<void> => {
  const paths = card.offer.map(({ path }) => path)
  // Runs before the first `await`, so the paths are taken before `runHygiene` goes on.
  for (const path of paths) onCard.add(path)
  const { approved, declined, input } = await context
    .propose({ summary: card.summary, input: { worktrees: paths } })
    .finally(() => {
      // Also after a failure or interruption, or the trees would never be offered again.
      for (const path of paths) onCard.delete(path)
    })
  if (declined) for (const tree of card.offer) context.remember(keyOf(tree))
  if (!approved) return

  const { worktrees: decided } = fields(input)
  const kept: Kept = {}
  let removed = 0
  let lessons = 0
  // The answer can narrow the offer but not widen it. If it has no list, nothing is removed.
  for (const path of paths.filter((one) => Array.isArray(decided) && decided.includes(one))) {
    const result = await removeWorktree(card.main, path, await usageNow(context))
    if (result.ok) {
      removed++
      lessons += result.lessons
    } else kept[result.why] = (kept[result.why] ?? 0) + 1
  }
  context.post(
    joinLines(
      COPY.removed(card.project, removed),
      keptLine(kept, COPY.keptAfterAll),
      lessons > 0 && COPY.lessonsMoved(lessons),
    ),
  )
}

const warnOfLowSpace = (context: CheckContext, disk: Awaited<ReturnType<typeof diskSpace>>): void => {
  // Without the test for 0, 0 / 0 gives NaN, which passes the comparison and would cause a
  // warning.
  if (!disk || disk.total === 0 || disk.free / disk.total >= LOW_SHARE) return
  // The day is in UTC, and each volume has its own key.
  const key = `low:${disk.dev}:${new Date(context.now).toISOString().slice(0, 10)}`
  if (context.remembered(key)) return
  context.remember(key)
  context.post(COPY.low(Math.round((disk.free / disk.total) * 100), disk.free))
}

/**
 * Runs the check once. `onCard` has the paths of work trees whose removal card is still open, also those of earlier
 * runs.
 */
export const runHygiene = async (
  context: CheckContext,
  onCard: Set<string>,
  spaceOf = diskSpace,
): Promise<void> => {
  const handled = new Set<string>()
  const devices = new Map<number, string>()
  for (const { name, dir } of context.projects()) {
    if (!(await wakeDrive(dir)) || !existsSync(dir)) continue
    const found = await survey(dir, await usageNow(context))
    // Several projects can lie in one repository; the first one gives the message its name.
    if (!found || handled.has(found.main)) continue
    const { main } = found
    handled.add(main)

    const before = await spaceOf(main)
    let cleared = 0
    for (const { path, prunable } of found.list) {
      if (!prunable && existsSync(path)) cleared += await clearCaches(path, main)
    }
    const after = await spaceOf(main)
    if (after) devices.set(after.dev, main)
    // Unknown space counts as 0 freed, so the clearing goes unreported.
    const freed = before && after ? after.free - before.free : 0

    const offer = found.removable.filter((tree) => !context.remembered(keyOf(tree)) && !onCard.has(tree.path))
    const news = joinLines(
      cleared > 0 && freed >= REPORT_MIN_BYTES && COPY.cleared(cleared, freed),
      offer.length > 0 && offerLines(offer),
    )
    // Kept work trees alone are no reason for a message.
    if (!news) continue
    const summary = joinLines(COPY.header(name), news, keptLine(found.kept))
    if (offer.length === 0) context.post(summary)
    else {
      // Not awaited, since a card can stay open for long. Hence errors are caught here.
      removeWithConsent(context, onCard, { project: name, main, offer, summary }).catch(
        ({ message }: Error) => context.post(COPY.failed(message)),
      )
    }
  }
  // Measured again after all repositories, so space freed by later ones counts.
  for (const dir of devices.values()) warnOfLowSpace(context, await spaceOf(dir))
}

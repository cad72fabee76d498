/*
 * Assembles what an image run needs from a PC: a core, a spending ledger, a clip job queue and an
 * index of pending jobs. The ledger and the clip jobs are built here on the same core and
 * settings, and the other fields can be replaced by the test. Passing the same `dbFile` or `index`
 * to a second call lets a test continue with what the first one left behind.
 */
import { createCore, openDb, systemClock } from '../src/core'
import type { Sleep } from '../src/image/flow/default-sleep'
import { ClipJobs } from '../src/image/jobs/clip-jobs'
import type { ClipDeps } from '../src/image/jobs/clip-wait'
import type { JobIndex, PendingJob } from '../src/image/jobs/job-index'
import { directPixels } from '../src/image/pixels/direct-pixels'
import type { RunPc } from '../src/image/run/run-options'
import { ImageSpend } from '../src/image/spend/image-spend'

/**
 * `spend` and `clips` are excluded because `runPc` builds them itself.
 */
interface Given extends Partial<Omit<RunPc, 'spend' | 'clips'>> {
  pollMs?: number
  sleep?: Sleep
  unawaited?: ClipDeps['unawaited']
  /** The file of the spending ledger; without it, the ledger is in memory. */
  dbFile?: string
  index?: JobIndex
}

/**
 * Keeps pending jobs in an array that is replaced on each change, so a list handed out earlier
 * stays as it was.
 */
const memoryIndex = (): JobIndex => {
  let listed: PendingJob[] = []
  // A job is identified by folder and key together: removing `a`/`1` keeps both `a`/`2` and
  // `b`/`1`.
  const without = (cwd: string, key: string) => listed.filter((job) => job.cwd !== cwd || job.key !== key)
  return {
    list: () => listed,
    add: (job) => {
      // Drops an entry with the same folder and key first, so adding a job twice leaves one, at
      // the end.
      listed = [...without(job.cwd, job.key), job]
    },
    remove: (cwd, key) => {
      listed = without(cwd, key)
    },
  }
}

/** A PC that runs image graphs for the test, with its own ledger and jobs, and without a spending limit. */
export const runPc = ({
  pollMs,
  sleep,
  unawaited = async () => {},
  dbFile = ':memory:',
  index = memoryIndex(),
  ...given
}: Given = {}) => {
  // A test's `now` also goes into the core's clock, so the ledger and the run see the same time.
  const core = createCore({
    ...{ db: openDb(dbFile), dataDir: '', pcId: 'pc' },
    clock: { ...systemClock, now: given.now ?? systemClock.now },
    emit: () => {},
  })
  const spend = new ImageSpend(core)
  // Caps this high keep the spending limit out of a test's way.
  spend.setSettings({ dailyCapUsd: 10_000, conversationCapUsd: 10_000 })
  const pc = {
    models: [],
    keyFor: () => 'the-key',
    fetch: async () => new Response(),
    pixels: directPixels(),
    now: core.clock.now,
    ...given,
  }
  // `models` and `keys` read from `pc` when called, so they follow what the test passed in.
  const clips = new ClipJobs({
    ...{ ...pc, spend, pollMs, sleep, unawaited },
    index,
    models: () => pc.models,
    keys: { ready: async () => {}, get: (provider) => pc.keyFor(provider) ?? null },
  })
  return { ...pc, spend, clips, core, listed: () => index.list().length }
}

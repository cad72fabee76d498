import { PIXEL_JOBS } from './pixel-jobs'
import type { Pixels } from './pixels'

/** Runs the jobs on the calling thread: for tests, and for an engine whose worker was not built. */
export const directPixels = (): Pixels => ({
  run: async (name, input, signal) => {
    if (signal?.aborted) throw new Error('cancelled')
    const job: (given: typeof input) => unknown = PIXEL_JOBS[name]
    return (await job(input)) as never
  },
  stop: async () => {},
})

import type { Pixels } from './pixels'

/** Runs the jobs on the calling thread, for tests and for an engine without the worker program. */
export const directPixels = (): Pixels => ({
  run: async (name, input, signal) => {
    if (signal?.aborted) throw new Error('cancelled')
    const { PIXEL_JOBS } = await import('./pixel-jobs')
    const job: (given: never) => unknown = PIXEL_JOBS[name]
    return (await job(input as never)) as never
  },
  stop: async () => {},
})

import type { JobIndex } from './job-index'
import { readJob, type VideoJob } from './video-job'
import { EXPIRED_MS } from './wait-for-job'

export interface OrderedClip extends VideoJob {
  /** The conversation's folder. */
  cwd: string
}

/** The clips that models still make, or have made without their price being booked. */
export const orderedClips = (index: JobIndex, now: number): OrderedClip[] =>
  index.list().flatMap(({ cwd, key, sessionKey }) => {
    const job = readJob(cwd, key)
    if (!job || job.booked || now - job.submittedAt > EXPIRED_MS) return []
    return { ...job, cwd, sessionKey: job.sessionKey ?? sessionKey }
  })

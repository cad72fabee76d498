import { errorText } from '../../core'
import type { Sleep } from '../flow/default-sleep'
import type { MediaBytes } from '../flow/media-bytes'
import type { CallContext, VideoModelApi, VideoPoll } from '../flow/model-adapter'
import { fetchMedia } from './download'
import { JOB_COPY } from './texts'
import type { VideoJob } from './video-job'

export const POLL_MS = 10_000
/** Time limit of a status request: the HTTP client has none. */
const ANSWER_MS = 5 * 60_000
const POLL_ERRORS_MAX = 8
const LONGEST_WAIT_MS = 60 * 60_000
/** After a day, providers may have deleted the clip. */
export const EXPIRED_MS = 24 * 60 * 60_000

/** The wait ended without clips. Unless the job is given up, a later run waits for it again. */
export class JobFailure extends Error {
  constructor(
    message: string,
    readonly givenUp: boolean,
  ) {
    super(message)
  }
}

export interface WaitOptions {
  video: VideoModelApi
  job: VideoJob
  ctx: CallContext
  now(): number
  /**
   * Since when somebody has been waiting for the clip. The current time while nobody is, so that `LONGEST_WAIT_MS` does
   * not apply then.
   */
  since(): number
  sleep: Sleep
  note(text?: string): void
  /** Called with the price when the model has finished. The price is due even if the download fails. */
  made(usd: number): void
  pollMs?: number
}

/** Waits until the model has made the clips of a job, and downloads them. */
export const waitForJob = async (options: WaitOptions): Promise<MediaBytes[]> => {
  const { job, video, ctx, note, made } = options
  const answer = await pollUntilDone(options)
  made(answer.costUsd ?? job.estimateUsd)
  note(JOB_COPY.downloading)
  const videos: MediaBytes[] = []
  const headers = (url: string) => video.downloadHeaders?.(url, ctx.key)
  for (const source of answer.videos) {
    const canRetry = 'url' in source
    const clip = await fetchMedia(source, { ...ctx, headers }).catch((error: unknown) => {
      throw ctx.signal.aborted ? error : new JobFailure(errorText(error), !canRetry)
    })
    videos.push(clip)
  }
  note()
  if (videos.length === 0) throw new JobFailure(JOB_COPY.notVideo, true)
  return videos
}

const pollUntilDone = async (options: WaitOptions): Promise<VideoPoll & { state: 'done' }> => {
  const { job, ctx, now, since, sleep, note, pollMs = POLL_MS } = options
  let failures = 0
  for (let round = 0; ; round += 1) {
    if (now() - job.submittedAt > EXPIRED_MS) throw new JobFailure(JOB_COPY.expired, true)
    if (round > 0) await sleep(pollMs, ctx.signal)
    const answer = await poll(options).catch((error: unknown) => {
      failures += 1
      if (ctx.signal.aborted) throw error
      if (failures === POLL_ERRORS_MAX) throw new JobFailure(JOB_COPY.unreachable(errorText(error)), false)
    })
    if (!answer) continue
    failures = 0
    if (answer.state === 'done') return answer
    if (answer.state === 'failed') throw new JobFailure(answer.error, true)
    // Checked only after an answer: when the PC has slept, the first requests fail although the clip may be ready.
    if (now() - since() > LONGEST_WAIT_MS) throw new JobFailure(JOB_COPY.late, false)
    note(JOB_COPY.waiting(now() - job.submittedAt, answer.note))
  }
}

const poll = async ({ video, job, ctx }: WaitOptions): Promise<VideoPoll> =>
  video.poll(job.job, { ...ctx, signal: AbortSignal.any([ctx.signal, AbortSignal.timeout(ANSWER_MS)]) })

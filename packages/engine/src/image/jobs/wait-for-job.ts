import { failureText } from '../../core'
import type { Sleep } from '../flow/default-sleep'
import type { MediaBytes } from '../flow/media-bytes'
import type { CallContext, ClipKind, FinishedJob, JobApi, JobPoll } from '../flow/model-adapter'
import { Refusal } from '../flow/refusal'
import type { ClipJob } from './clip-job'
import { fetchMedia } from './download'
import { JOB_COPY } from './texts'

export const POLL_MS = 10_000
/** Time limit of a status request: the HTTP client has none. */
const ANSWER_MS = 5 * 60_000
const FAILURES_MAX = 8
const LONGEST_WAIT_MS = 60 * 60_000
/** After a day, providers may have deleted the clip. */
export const EXPIRED_MS = 24 * 60 * 60_000
/** After a week without a key that the provider accepts, or without the model, a job is given up. */
export const UNASKABLE_MS = 7 * EXPIRED_MS
const UNKNOWN: readonly unknown[] = [404, 410]

/**
 * Why a job is given up. "refused": the provider has made nothing, so nothing is due. "cancelled": the same, because the
 * job was cancelled. "lost": the clip may have been made, and then has to be paid.
 */
export type GiveUpReason = 'refused' | 'cancelled' | 'lost'

/** The wait ended without clips. Unless the job is given up, a later run waits for it again. */
export class JobFailure extends Error {
  constructor(
    message: string,
    readonly givenUp: GiveUpReason | false,
  ) {
    super(message)
  }
}

/** A job as its order has left it. */
export interface OrderedJob extends ClipJob {
  /** The clips, if they came with the answer. */
  finished?: FinishedJob
  /** Why there is no job to wait for. */
  failure?: JobFailure
}

export interface WaitOptions {
  api: JobApi
  kind: ClipKind
  job: OrderedJob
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

/**
 * Waits until the model has made the clips of a job, and downloads them. Only the provider's own answer ends a job:
 * without one, as on a laptop that has just woken, the clip may be ready.
 */
export const waitForJob = async (options: WaitOptions): Promise<MediaBytes[]> => {
  const { ctx, sleep, pollMs = POLL_MS } = options
  for (let failures = 0; ; ) {
    try {
      const clips = await clipsIfMade(options)
      if (clips) return clips
      failures = 0
    } catch (error) {
      if (ctx.signal.aborted || error instanceof JobFailure) throw error
      failures += 1
      if (failures === FAILURES_MAX) throw failureFor(error, options)
    }
    // A lost line needs longer than the short pauses between the polls for a sound.
    await sleep(Math.min(pollMs * 2 ** failures, Math.max(pollMs, POLL_MS)), ctx.signal)
  }
}

/** A status request has failed. */
class FailedPoll extends Error {}

const clipsIfMade = async (options: WaitOptions): Promise<MediaBytes[] | undefined> => {
  const { kind, job, now, since, note, made } = options
  if (job.failure) throw job.failure
  const answer = job.finished ?? (await poll(options))
  const ageMs = now() - job.submittedAt
  if (answer.state === 'failed') {
    const reason = answer.isCancelled ? 'cancelled' : answer.isCharged ? 'lost' : 'refused'
    throw new JobFailure(answer.error, reason)
  }
  if (answer.state === 'running') {
    if (ageMs > EXPIRED_MS) throw new JobFailure(JOB_COPY.expired(kind), 'lost')
    if (now() - since() > LONGEST_WAIT_MS) throw new JobFailure(JOB_COPY.late(kind), false)
    note(JOB_COPY.waiting(kind, ageMs, answer.note))
    return undefined
  }
  made(answer.costUsd ?? job.estimateUsd)
  note(JOB_COPY.downloading(kind))
  const clips = await download(answer, options)
  note()
  if (clips.length === 0) throw new JobFailure(JOB_COPY[kind === 'video' ? 'notVideo' : 'notAudio'], 'lost')
  return clips
}

const poll = async ({ api, job, ctx }: WaitOptions): Promise<JobPoll> => {
  const signal = AbortSignal.any([ctx.signal, AbortSignal.timeout(ANSWER_MS)])
  return api.poll(job.job, { ...ctx, signal }).catch((cause: unknown) => {
    throw new FailedPoll(failureText(cause), { cause })
  })
}

const download = async (
  { clips: sources }: FinishedJob,
  { api, kind, ctx }: WaitOptions,
): Promise<MediaBytes[]> => {
  const headers = (url: string) => api.downloadHeaders?.(url, ctx.key)
  const clips: MediaBytes[] = []
  for (const source of sources) {
    const clip = await fetchMedia(source, { ...ctx, headers, want: kind }).catch((error: unknown) => {
      throw 'url' in source ? error : new JobFailure(failureText(error), 'lost') // the same bytes would come again
    })
    clips.push(clip)
  }
  return clips
}

/** What the last of several failed requests in a row means for the job. */
const failureFor = (error: unknown, { kind, job, now }: WaitOptions): JobFailure => {
  const isPoll = error instanceof FailedPoll
  const answer = isPoll ? error.cause : error
  if (answer instanceof Refusal && !answer.isTemporary) {
    if (isPoll && UNKNOWN.includes(answer.status)) return new JobFailure(JOB_COPY.unknown(kind), 'lost')
    // A refused status request, for instance because of a wrong key, says nothing about the clip.
    const keptMs = isPoll ? UNASKABLE_MS : EXPIRED_MS
    if (now() - job.submittedAt > keptMs) return new JobFailure(JOB_COPY.expired(kind), 'lost')
  }
  const why = failureText(error)
  return new JobFailure(isPoll ? JOB_COPY.unreachable(kind, why) : why, false)
}

import { bounded, Stopped } from '../../core'
import type { Sleep } from '../flow/default-sleep'
import type { MediaBytes } from '../flow/media-bytes'
import type { ModelFetch, VideoModelApi } from '../flow/model-adapter'
import type { SpentUsd } from '../flow/spent-usd'
import type { JobIndex } from './job-index'
import { forgetJob, keepJob, markBooked, readJob, type VideoJob } from './video-job'
import { JobFailure, waitForJob } from './wait-for-job'

const CANCEL_MS = 10_000

export interface JoinOptions {
  cwd: string
  key: string
  video: VideoModelApi
  apiKey: string
  fetch: ModelFetch
  /** Gives the saved job, or submits one and saves it. Nothing interrupts it: what was sent has to be paid. */
  start(): Promise<VideoJob>
  now(): number
  sleep: Sleep
  pollMs?: number
  index?: JobIndex
  signal: AbortSignal
  /** Whether the job stays for a later run when this caller is the last to leave. */
  keepOnAbort(): boolean
  note?(text?: string): void
  /** Books the job's price. Only one of the callers is asked to. */
  book(spent: SpentUsd): void
  /** Told of work that goes on after the caller has left. */
  onLeftBehind?(work: Promise<unknown>): void
}

export interface MadeVideos {
  videos: MediaBytes[]
  /** 0 for those who share a clip that another caller has paid. */
  costUsd: number
}

/** One wait for each job in the whole process: two would submit it twice, or book it twice. */
const SHARED = new Map<string, SharedWait>()

/** Waits for the clips of a job together with everybody else who wants them. */
export const joinVideoJob = async (caller: JoinOptions): Promise<MadeVideos> => {
  if (caller.signal.aborted) throw new Error('cancelled')
  const id = `${caller.cwd}\0${caller.key}`
  const wait = SHARED.get(id) ?? new SharedWait(id, caller)
  SHARED.set(id, wait)
  return wait.join(caller)
}

class SharedWait {
  private readonly callers = new Set<JoinOptions>()
  private readonly stop = new AbortController()
  private readonly outcome: Promise<MediaBytes[]>
  private job: VideoJob | undefined
  private lastCaller: JoinOptions
  private settled = false
  private payment: { by: JoinOptions; usd: number } | undefined

  constructor(
    private readonly id: string,
    first: JoinOptions,
  ) {
    this.lastCaller = first
    this.outcome = this.run(first).finally(() => {
      this.settled = true
      this.leaveTable()
    })
    this.outcome.catch(() => {}) // the callers that are left see it
  }

  async join(caller: JoinOptions): Promise<MadeVideos> {
    this.callers.add(caller)
    try {
      const videos = await bounded(this.outcome, { signal: caller.signal })
      const { payment } = this
      return { videos, costUsd: payment?.by === caller ? payment.usd : 0 }
    } catch (error) {
      if (!(error instanceof Stopped)) throw error
      this.leave(caller)
      throw new Error('cancelled')
    } finally {
      this.callers.delete(caller)
    }
  }

  private async run(first: JoinOptions): Promise<MediaBytes[]> {
    const job = await first.start()
    this.job = job
    if (this.callers.size === 0) {
      await this.abandon(job)
      throw new Error('cancelled')
    }
    try {
      return await waitForJob({
        ...first,
        job,
        ctx: { key: first.apiKey, fetch: first.fetch, signal: this.stop.signal },
        note: (text) => {
          for (const caller of this.callers) caller.note?.(text)
        },
        made: (usd) => this.pay(job, usd),
      })
    } catch (error) {
      const givenUp = error instanceof JobFailure && error.givenUp && !this.stop.signal.aborted
      if (givenUp) forgetJob(first.cwd, first.key, first.index)
      throw error
    }
  }

  /** Books the price at once, since fetching a clip takes a while in which the run can be stopped or killed. */
  private pay(job: VideoJob, usd: number): void {
    if (job.booked) return
    const [payer = this.lastCaller] = this.callers
    this.payment = { by: payer, usd }
    payer.book({ runId: job.runId, nodeId: job.nodeId, usd })
    markBooked(payer.cwd, job)
  }

  private leave(caller: JoinOptions): void {
    this.callers.delete(caller)
    this.lastCaller = caller
    if (this.settled || this.callers.size > 0) return
    // While the model owes the answer to the submission, the wait stays: another run can join it.
    const work = this.job ? this.abandon(this.job) : this.outcome.catch(() => {})
    caller.onLeftBehind?.(work)
  }

  /** Nobody waits any more: the job stays for a later run, as a clip that is paid always does, or is called off. */
  private async abandon(job: VideoJob): Promise<void> {
    const { cwd, key, index, video, apiKey, fetch, keepOnAbort } = this.lastCaller
    this.leaveTable()
    this.stop.abort()
    if (job.booked || keepOnAbort()) return
    forgetJob(cwd, key, index)
    const signal = AbortSignal.timeout(CANCEL_MS)
    const cancelled = video.cancel?.(job.job, { key: apiKey, fetch, signal })
    const isOver = await cancelled?.then(
      () => true,
      () => false,
    )
    // Otherwise the clip is made and has to be paid. The next run gets it, unless it has begun with a new one.
    if (!isOver && !readJob(cwd, key)) keepJob(cwd, job, index)
  }

  private leaveTable(): void {
    if (SHARED.get(this.id) === this) SHARED.delete(this.id)
  }
}

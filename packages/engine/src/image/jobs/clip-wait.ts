import { bounded, Stopped } from '../../core'
import { ResultStore } from '../cache/result-store'
import { makePosters } from '../ffmpeg/posters'
import type { Sleep } from '../flow/default-sleep'
import type { MediaValue } from '../flow/flow-value'
import type { FfmpegRunner } from '../flow/media-runners'
import type { CallContext, ModelFetch, VideoModelApi } from '../flow/model-adapter'
import type { ClipPayment, ImageSpend } from '../spend/image-spend'
import { isSameStep, type Step } from '../spend/spend-rows'
import type { JobIndex } from './job-index'
import { clipId, forgetJob, type VideoJob } from './video-job'
import { EXPIRED_MS, JobFailure, POLL_MS, waitForJob } from './wait-for-job'

const CANCEL_MS = 10_000
/** Poll intervals until a failed fetch of a clip is retried. The pause doubles each time, up to the maximum. */
export const FETCH_RETRY_POLLS = 30
const MAX_FETCH_RETRY_POLLS = 360

export interface ClipDeps {
  spend: ImageSpend
  index: JobIndex
  fetch: ModelFetch
  now(): number
  sleep: Sleep
  pollMs?: number
  ffmpeg?(): FfmpegRunner | undefined
}

/** What identifies a clip: the node's work and the model that makes it. */
export interface ClipSource {
  /** The conversation's folder. */
  cwd: string
  /** The cache key of the node's work. */
  key: string
  video: VideoModelApi
  apiKey: string
}

/** A node that waits for a clip. */
export interface ClipCaller {
  step: Step
  signal: AbortSignal
  /** Whether the clip shall still be made after this caller was stopped. */
  keepsClip(): boolean
  note(text?: string): void
  /** Whether this price is reserved for the caller, or still fits its limits. */
  mayPay(usd: number): boolean
  /** Called when the clip is made and this caller has to pay for it. */
  paid(usd: number): void
}

export interface MadeClips {
  values: MediaValue[]
  /** 0 for callers that share a clip for which another caller has paid. */
  costUsd: number
}

interface Waiting {
  caller: ClipCaller
  done(clips: MadeClips): void
  fail(error: unknown): void
}

/** How the wait ended: with a stored clip, a cancelled job, or a failure after which the job is given up. */
export type ClipEnd = 'stored' | 'called off' | JobFailure

/**
 * One clip, from its order to its stored file. Once ordered, it is booked and stored even if no run waits for it any
 * more, unless the provider cancels the job.
 */
export class ClipWait {
  /** The provider was asked to cancel. Until it has answered, no other node can join this wait. */
  isCancelling = false
  private readonly clip: string
  private waiting: Waiting[] = []
  private waitingSince = 0
  /** The last caller was stopped, so nobody needs the clip. */
  private unwanted = false
  private attempt = new AbortController()
  private pauseStopper = new AbortController()
  private retryPolls = FETCH_RETRY_POLLS
  private payment: ClipPayment | undefined
  private resolveDecided = () => {}
  /** Resolves when it is known whether the provider cancelled an unwanted clip. */
  decided: Promise<void> = Promise.resolve()

  constructor(
    private readonly source: ClipSource,
    private readonly deps: ClipDeps,
    /** Aborted when the application quits. The jobs stay saved. */
    private readonly quitting: AbortSignal,
  ) {
    this.clip = clipId(source.cwd, source.key)
  }

  /** Waits for the clip together with all other callers. */
  async join(caller: ClipCaller): Promise<MadeClips> {
    const made = new Promise<MadeClips>((done, fail) => {
      if (!this.payer) this.waitingSince = this.deps.now()
      this.waiting.push({ caller, done, fail })
    })
    this.unwanted = false
    this.resolveDecided()
    this.retryPolls = FETCH_RETRY_POLLS
    this.pauseStopper.abort()
    this.recordCallers()
    try {
      return await bounded(made, { signal: caller.signal })
    } catch (error) {
      if (!(error instanceof Stopped)) throw error
      this.removeCaller(caller)
      throw new Error('cancelled')
    }
  }

  /** The caller that has waited longest pays for the clip. Undefined if none waits: it is then made for a later run. */
  get payer(): ClipCaller | undefined {
    return this.waiting[0]?.caller
  }

  /**
   * Orders the clip, or resumes its saved job, and waits until it is stored. `onEnd` is called right before the callers'
   * promises settle.
   */
  async run(order: () => Promise<VideoJob>, onEnd: (job?: VideoJob, end?: ClipEnd) => void): Promise<void> {
    let job: VideoJob | undefined
    const end = (how: ClipEnd | undefined, settle: (waiting: Waiting) => void) => {
      onEnd(job, how)
      this.resolveDecided()
      this.settleAll(settle)
    }
    try {
      job = await order()
      this.recordCallers()
      const values = await this.untilMade(job)
      if (values) end('stored', ({ caller, done }) => done({ values, costUsd: this.costFor(caller) }))
      else end('called off', ({ fail }) => fail(new Error('cancelled')))
    } catch (error) {
      end(error instanceof JobFailure ? error : undefined, ({ fail }) => fail(error))
    }
  }

  /** Waits until the clips are stored. Undefined if the provider cancelled the job. */
  private async untilMade(job: VideoJob): Promise<MediaValue[] | undefined> {
    for (;;) {
      if (this.unwanted && (await this.cancelJob(job))) return undefined
      this.attempt = new AbortController()
      this.pauseStopper = new AbortController()
      try {
        return await this.waitAndStore(job, AbortSignal.any([this.quitting, this.attempt.signal]))
      } catch (error) {
        if (this.quitting.aborted) throw new Error('cancelled')
        if (this.attempt.signal.aborted) continue
        if (error instanceof JobFailure && error.givenUp) {
          this.giveUp(job)
          throw error
        }
        // The callers fail now, but the job is tried again after a pause, and a later caller can join it.
        this.settleAll(({ fail }) => fail(error))
        await this.pause()
      }
    }
  }

  private async waitAndStore(job: VideoJob, signal: AbortSignal): Promise<MediaValue[]> {
    const { source, deps } = this
    const { cwd, key, video, apiKey } = source
    const { spend, fetch, now, sleep, pollMs, index, ffmpeg } = deps
    const estimateUsd = spend.dueFor(this.clip) ?? job.estimateUsd
    const clips = await waitForJob({
      ...{ video, now, sleep, pollMs },
      job: { ...job, estimateUsd }, // any program can write to the job's file, so its price is not trusted
      ctx: { key: apiKey, fetch, signal },
      since: () => (this.payer ? this.waitingSince : now()),
      note: (text) => {
        for (const { caller } of this.waiting) caller.note(text)
      },
      made: (usd) => this.pay(usd),
    })
    const store = new ResultStore({ cwd, graphName: job.graph, key, preview: async () => null })
    const values = await store.keep(clips)
    await store.writeManifest(this.payment?.usd ?? 0, now())
    forgetJob(cwd, key, index)
    await makePosters(ffmpeg?.(), values, this.quitting)
    return values
  }

  /** Books the price before the download, during which the run can be stopped or killed. */
  private pay(usd: number): void {
    const payment = this.deps.spend.recordClip(this.clip, usd)
    if (!payment) return // it was booked before an earlier download that failed
    this.payment = payment
    this.waiting.find(({ caller }) => isSameStep(caller.step, payment))?.caller.paid(payment.usd)
  }

  /** 0 for every caller except the one that pays for the clip. */
  private costFor({ step }: ClipCaller): number {
    return this.payment && isSameStep(this.payment, step) ? this.payment.usd : 0
  }

  /** Removes a caller that was stopped. If nobody else needs the clip, `untilMade` then asks the provider to cancel. */
  private removeCaller(caller: ClipCaller): void {
    this.waiting = this.waiting.filter((one) => one.caller !== caller)
    this.recordCallers()
    const isPaid = this.deps.spend.dueFor(this.clip) === undefined
    if (this.payer || isPaid || caller.keepsClip()) return
    this.unwanted = true
    this.decided = new Promise((resolve) => {
      this.resolveDecided = resolve
    })
    this.attempt.abort()
  }

  /** Records in the ledger which callers wait. The first one pays for the clip. */
  recordCallers(): void {
    this.deps.spend.shareClip(
      this.clip,
      this.waiting.map(({ caller }) => caller.step),
    )
  }

  /** Asks the provider to cancel. True if the provider will make no clip, so nothing has to be paid. */
  private async cancelJob({ job }: VideoJob): Promise<boolean> {
    const { source, deps } = this
    const { cwd, key, video, apiKey } = source
    this.isCancelling = true
    const context = { key: apiKey, fetch: deps.fetch, signal: AbortSignal.timeout(CANCEL_MS) }
    const isOver = await tryCancel(video, job, context)
    if (isOver) {
      forgetJob(cwd, key, deps.index)
      deps.spend.recordClip(this.clip, 0)
    }
    this.isCancelling = false
    this.unwanted = false
    if (!isOver) this.resolveDecided()
    return isOver
  }

  private giveUp({ submittedAt }: VideoJob): void {
    const { source, deps } = this
    forgetJob(source.cwd, source.key, deps.index)
    // A job that the provider refused costs nothing. After a day without an answer the estimate is booked.
    const isExpired = deps.now() - submittedAt > EXPIRED_MS
    deps.spend.recordClip(this.clip, isExpired ? undefined : 0)
  }

  private async pause(): Promise<void> {
    const { sleep, pollMs = POLL_MS } = this.deps
    const signal = AbortSignal.any([this.quitting, this.pauseStopper.signal])
    const restMs = this.retryPolls * pollMs
    this.retryPolls = Math.min(2 * this.retryPolls, MAX_FETCH_RETRY_POLLS)
    await sleep(restMs, signal).catch(() => {}) // a new caller has joined, or the application quits
  }

  private settleAll(settle: (waiting: Waiting) => void): void {
    const { waiting } = this
    this.waiting = []
    for (const one of waiting) settle(one)
  }
}

/**
 * Cancels a job. Returns false if that failed, or if the clip is already made: some providers would then delete the
 * clip, although it has to be paid.
 */
const tryCancel = async (video: VideoModelApi, job: string, context: CallContext): Promise<boolean> => {
  if (!video.cancel) return false
  const seen = await video.poll(job, context).catch(() => undefined)
  if (seen?.state === 'done') return false
  return video.cancel(job, context).then(
    () => true,
    () => false,
  )
}

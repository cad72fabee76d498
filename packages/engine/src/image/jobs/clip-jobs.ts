import { bounded, failureText, Stopped } from '../../core'
import { readManifest } from '../cache/read-manifest'
import { isAnswerLost } from '../flow/answer-lost'
import { defaultSleep, type Sleep } from '../flow/default-sleep'
import type { CallContext, FinishedJob, ModelAdapter } from '../flow/model-adapter'
import { MODEL_COPY } from '../models/texts'
import { RUN_COPY } from '../run/texts'
import type { OrderedClip } from '../spend/image-spend'
import type { Step } from '../spend/spend-rows'
import { type ClipJob, clipId, forgetJob, readJob, type SavedJob, saveJob, trySaveJob } from './clip-job'
import {
  type ClipCaller,
  type ClipDeps,
  type ClipSource,
  ClipWait,
  clipSource,
  FETCH_RETRY_POLLS,
  type MadeClips,
} from './clip-wait'
import { EXPIRED_MS, JobFailure, type OrderedJob, POLL_MS, UNASKABLE_MS } from './wait-for-job'

/** Time limit of a submission, which can carry 40 MB. */
const SUBMIT_MS = 10 * 60_000

interface ClipJobsDeps extends Omit<ClipDeps, 'sleep'> {
  sleep?: Sleep
  models(): readonly ModelAdapter[]
  /** Await `ready` before reading a key. */
  keys: ClipDeps['keys'] & { ready(): Promise<void> }
}

/** A node's request for a clip. */
export interface ClipRequest extends ClipSource, ClipCaller {
  /** The model's id. */
  model: string
  /** The graph's name. */
  graph: string
  by: ClipJob['by']
  /** Sends the order. Returns the job's handle, or the clip if it comes with the answer. */
  submit(context: CallContext): Promise<string | FinishedJob>
  /** Price of a new clip. */
  usd: number
  /** Makes a new clip even if one is stored. */
  remake: boolean
  /** Throws when a new clip costs more than the run was planned with. */
  checkPrice(): Promise<void>
}

/**
 * Orders clips, which are videos and sounds, for this PC. Runs that wait for the same clip share one job, one payment
 * and one stored file.
 */
export class ClipJobs {
  private readonly waits = new Map<string, ClipWait>()
  private readonly running = new Set<Promise<void>>()
  private readonly quitting = new AbortController()
  private readonly clips: ClipDeps

  constructor(private readonly deps: ClipJobsDeps) {
    this.clips = { ...deps, sleep: deps.sleep ?? defaultSleep }
    deps.spend.closeInterruptedSteps(this.readSavedJobs().map(orderedClip))
  }

  /** Returns a stored clip, joins the wait for one that is being made, or orders a new one. */
  async make(clipRequest: ClipRequest): Promise<MadeClips> {
    const { cwd, key, remake, signal } = clipRequest
    let hasCheckedStored = remake
    while (!signal.aborted && !this.quitting.signal.aborted) {
      const wait = this.waits.get(clipId(cwd, key))
      if (wait?.isCancelling) {
        await bounded(wait.decided, { signal }).catch(() => {}) // the caller was stopped
        hasCheckedStored = remake
      } else if (wait) {
        try {
          return await wait.join(clipRequest)
        } catch (error) {
          // The model has obeyed the stop of an earlier run after all. So order a clip for this run.
          if (!(error instanceof JobFailure && error.givenUp === 'cancelled')) throw error
        }
      } else if (hasCheckedStored) {
        const begun = this.startWait(
          clipRequest,
          async () => this.adoptSavedJob(clipRequest) ?? (await this.order(clipRequest, begun)),
        )
        return begun.join(clipRequest)
      } else {
        // Another run may have finished the clip in the meantime.
        const values = await readManifest(cwd, key)
        if (values) return { values, costUsd: 0 }
        hasCheckedStored = true
      }
    }
    throw new Error('cancelled')
  }

  /** Goes on waiting for these clips, also if no run does. */
  resume(jobs: readonly SavedJob[]): void {
    for (const job of jobs) this.track(this.resumeJob(job))
  }

  /** Registers a clip that another PC makes although no run waits for it any more. After a day it is booked as made. */
  leaveToOtherPc(step: Step, clip: string, usd: number): void {
    const { spend, sleep } = this.clips
    spend.recordOrder(step, clip, usd)
    const day = sleep(EXPIRED_MS, this.quitting.signal)
    this.track(
      day.then(
        () => void spend.recordClip(clip),
        () => {}, // the application quits; the next start books the clip
      ),
    )
  }

  /** Resolves once the providers have answered whether they cancel unwanted clips. */
  async decided(): Promise<void> {
    await Promise.all([...this.waits.values()].map((wait) => wait.decided))
  }

  /** Stops waiting. The saved jobs stay for the next start, also those whose submission has not been answered. */
  async stop(): Promise<void> {
    this.quitting.abort(new Stopped())
    await Promise.all(this.running)
  }

  private startWait(source: ClipSource, order: () => Promise<OrderedJob>): ClipWait {
    const id = clipId(source.cwd, source.key)
    const wait = new ClipWait(source, this.clips, this.quitting.signal)
    this.waits.set(id, wait)
    // Start in a microtask: by then the caller has called `join`.
    this.track(Promise.resolve().then(() => wait.run(order, () => this.waits.delete(id))))
    return wait
  }

  /** Returns the clip's saved job, if there is one. Its price is in the ledger afterwards. */
  private adoptSavedJob(clipRequest: ClipRequest): ClipJob | undefined {
    const job = savedJob(clipRequest)
    if (!job) return undefined
    this.deps.spend.adopt(orderedClip({ ...job, cwd: clipRequest.cwd }))
    return job
  }

  private async order(clipRequest: ClipRequest, wait: ClipWait): Promise<OrderedJob> {
    await clipRequest.checkPrice() // the saved job that the run was planned with may be gone
    const { payer } = wait
    if (!payer) throw new Error('cancelled')
    const { cwd, key, model, apiKey, graph, by, usd, submit } = clipRequest
    const { spend, index, fetch, now } = this.deps
    const draft: ClipJob = {
      ...{ v: 1, key, model, job: '', submittedAt: now(), graph, by, ...payer.step },
      estimateUsd: usd,
    }
    // Another run's clip that this run had planned to share may no longer exist. So check that this run may pay for a
    // clip of its own.
    if (!payer.mayPay(usd)) throw new Error(RUN_COPY.notPriced)
    const signal = AbortSignal.timeout(SUBMIT_MS)
    try {
      // Save first: if the disk or folder refuses the job, nothing has been ordered yet.
      saveJob(cwd, draft, index)
      spend.recordOrder(payer.step, clipId(cwd, key), usd)
      wait.recordCallers()
      const answer = await submit({ key: apiKey, fetch, signal })
      if (typeof answer !== 'string') return { ...draft, finished: answer }
      const ordered = { ...draft, job: answer, submittedAt: now() }
      trySaveJob(cwd, ordered, index)
      return ordered
    } catch (error) {
      // Without an answer nobody can tell whether the clip is being made.
      const reason = signal.aborted || isAnswerLost(error) ? 'lost' : 'refused'
      const why = signal.aborted ? MODEL_COPY.tooSlow : failureText(error)
      return { ...draft, failure: new JobFailure(why, reason) }
    }
  }

  /** Waits for a saved job as soon as its model and key are available. */
  private async resumeJob(job: SavedJob): Promise<void> {
    const { keys, models, index, spend, now, pollMs = POLL_MS } = this.deps
    const { cwd, key } = job
    const clip = clipId(cwd, key)
    await keys.ready()
    while (!this.waits.has(clip) && !this.quitting.signal.aborted) {
      const isSaved = readJob(cwd, key) !== null
      const model = models().find(({ id }) => id === job.model)
      const apiKey = model && keys.get(model.provider)
      const source = isSaved && apiKey && clipSource(model, { cwd, key, apiKey })
      if (source) {
        this.startWait(source, async () => job)
      } else if (!isSaved || now() - job.submittedAt > UNASKABLE_MS) {
        forgetJob(cwd, key, index)
        return void spend.recordClip(clip) // a run that waited for it may have booked it already
      } else {
        await this.clips.sleep(FETCH_RETRY_POLLS * pollMs, this.quitting.signal).catch(() => {}) // the application quits
      }
    }
  }

  /** The clips that were being made when the application ended. */
  readSavedJobs(): SavedJob[] {
    const { index } = this.deps
    return index.list().flatMap(({ cwd, key, sessionKey }) => {
      const job = readJob(cwd, key)
      if (job) return { ...job, cwd, sessionKey: job.sessionKey ?? sessionKey }
      this.unlist(cwd, key)
      return []
    })
  }

  private unlist(cwd: string, key: string): void {
    try {
      this.deps.index.remove(cwd, key)
    } catch {
      // The list cannot be written. The next start removes the entry.
    }
  }

  private track(work: Promise<void>): void {
    const tracked = work
      .catch((error: unknown) => console.error('[pelmoria] a clip could not be waited for', error))
      .finally(() => this.running.delete(tracked))
    this.running.add(tracked)
  }
}

const orderedClip = (job: SavedJob): OrderedClip => {
  const { cwd, key, runId, nodeId, sessionKey, estimateUsd: usd, submittedAt: orderedAt } = job
  return { runId, nodeId, sessionKey, clip: clipId(cwd, key), usd, orderedAt }
}

/** The saved clip job of this work. Null if there is none, or if another model runs it. */
export const savedJob = ({
  cwd,
  key,
  model,
}: {
  cwd: string
  key: string
  model?: string
}): ClipJob | null => {
  const job = readJob(cwd, key)
  return job?.model === model ? job : null
}

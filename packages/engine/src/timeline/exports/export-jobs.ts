import { randomUUID } from 'node:crypto'
import path from 'node:path'
import type { ExportView } from '@pelmoria/contract'
import { bounded, failureText, TimedOut } from '../../core'
import type { FfmpegRunner } from '../../image'
import type { ReadyTimeline } from '../prepare'
import { TIMELINE_COPY } from '../texts'
import type { TimelineDeps } from '../timeline-deps'
import { ExportFiles } from './export-files'
import { makeFilm } from './make-film'

const EXPORTS_KEPT = 50
const PROGRESS_STEP = 0.05
const PROGRESS_MAX = 0.99

interface ExportJob {
  view: ExportView
  /** The conversation that gets the export's events. */
  sessionKey: string
  cancel: AbortController
  /** Resolves when the export has ended and cleaned up. Never rejects. */
  done: Promise<void>
}

interface ExportStart {
  sessionKey: string
  cwd: string
  ready: ReadyTimeline
  ffmpeg: FfmpegRunner
}

/** The exports of all timelines, at most one at a time for each. */
export class ExportJobs {
  private readonly running = new Map<string, ExportJob>()
  /** The latest exports by id. */
  private readonly jobs = new Map<string, ExportJob>()

  constructor(private readonly deps: TimelineDeps) {}

  get size(): number {
    return this.running.size
  }

  /** Starts an export. Cancels a running one of the same timeline. */
  start(start: ExportStart): ExportView {
    const { sessionKey, cwd, ready } = start
    const key = `${cwd}\0${ready.name}`
    const before = this.running.get(key)
    const job: ExportJob = {
      view: { id: randomUUID(), name: ready.name, state: 'running', progress: 0 },
      sessionKey,
      cancel: new AbortController(),
      done: Promise.resolve(),
    }
    this.running.set(key, job)
    this.jobs.set(job.view.id, job)
    const [oldest] = this.jobs.keys()
    if (this.jobs.size > EXPORTS_KEPT && oldest) this.jobs.delete(oldest)
    before?.cancel.abort()
    this.emitState(job)
    job.done = this.run(job, start, before?.done).finally(() => {
      if (this.running.get(key) === job) this.running.delete(key)
    })
    return { ...job.view }
  }

  view(id: string): ExportView | undefined {
    const view = this.jobs.get(id)?.view
    return view && { ...view }
  }

  /** Waits for the end of the export, at most for this time, and returns its state. */
  async waitFor(id: string, ms: number): Promise<ExportView | undefined> {
    const job = this.jobs.get(id)
    if (job) {
      await bounded(job.done, { ms, clock: this.deps.clock }).catch((error: unknown) => {
        if (!(error instanceof TimedOut)) throw error
      })
    }
    return job && { ...job.view }
  }

  /** Assigns a conversation's exports to the one that replaces it. */
  handOver(from: string, to: string): void {
    for (const job of this.running.values()) if (job.sessionKey === from) job.sessionKey = to
  }

  async stop(): Promise<void> {
    // Waiting for these is enough: each export waits for the one that it has replaced.
    const jobs = [...this.running.values()]
    for (const { cancel } of jobs) cancel.abort()
    await Promise.all(jobs.map(({ done }) => done))
  }

  private async run(job: ExportJob, start: ExportStart, before?: Promise<void>): Promise<void> {
    await before
    const { signal } = job.cancel
    const outcome = await this.exportFilm(job, start).catch(
      (error: unknown): Partial<ExportView> =>
        signal.aborted
          ? { state: 'cancelled', error: TIMELINE_COPY.superseded }
          : { state: 'failed', error: failureText(error) },
    )
    job.view = { ...job.view, ...outcome }
    this.emitState(job)
    const { name, state, seconds } = job.view
    this.deps.log('timeline.export', null, { name, state, ...(seconds !== undefined && { seconds }) })
  }

  private async exportFilm(
    job: ExportJob,
    { cwd, ready, ffmpeg }: ExportStart,
  ): Promise<Partial<ExportView>> {
    const { signal } = job.cancel
    signal.throwIfAborted()
    const { seconds } = ready.check
    const running = [...this.running.values()].map(({ view }) => view.id)
    const files = ExportFiles.open(cwd, job.view.id, running)
    try {
      const onProgress = (share: number) => this.reportProgress(job, share)
      await makeFilm(ready, files, { ffmpeg, deps: this.deps, signal, onProgress })
      const made = files.finish(ready.name)
      return { state: 'done', progress: 1, ...made, path: path.join(cwd, made.file), seconds }
    } finally {
      files.removeParts()
    }
  }

  private reportProgress(job: ExportJob, share: number): void {
    const progress = Math.min(share, PROGRESS_MAX)
    if (job.cancel.signal.aborted || progress < job.view.progress + PROGRESS_STEP) return
    job.view = { ...job.view, progress }
    this.emitState(job)
  }

  private emitState({ view, sessionKey }: ExportJob): void {
    this.deps.emit({ type: 'timeline.export', sessionKey, export: { ...view } })
  }
}

import { bounded, repeat, SerialQueue, Stopped } from '../../core'
import type { ImageService } from '../service/image-service'
import { errText } from './err-text'
import type { PcJobRow } from './pc-job-server'
import { prune } from './prune'
import { ReceivedJob } from './received-job'
import type { ReceiverDeps } from './receiver-deps'

const TICK_MS = 30_000
const AT_ONCE = 3
/** How long a quit waits for runs to end and for their senders to be told. */
const STOP_MS = 5000

interface JobWorkerDeps extends Omit<ReceiverDeps, 'images' | 'questions'> {
  /** Loaded with the first job. */
  images(): Promise<ImageService>
}

/** Runs the nodes that the person's other PCs send to this one. */
export class ImageJobWorker {
  private readonly activeJobs = new Map<string, { job: ReceivedJob; ended: Promise<void> }>()
  private readonly questions = new SerialQueue()
  private pruned: Promise<void> | undefined
  private ticking: Promise<void> | undefined
  /** Something may have changed since the current pass began. */
  private passAgain = false
  private stopTicking = () => {}
  private unsubscribe = () => {}
  private stopped = true

  constructor(private readonly deps: JobWorkerDeps) {}

  start(): void {
    const { server, dir, clock } = this.deps
    this.stopped = false
    this.pruned = prune(dir, clock.now()).catch(() => {}) // old files do no harm
    this.unsubscribe = server.onChange(() => void this.tick())
    this.stopTicking = repeat(clock, TICK_MS, () => void this.tick())
    void this.tick()
  }

  /** Refuses new runs, cancels the current ones and tells their senders. */
  async stop(): Promise<void> {
    this.stopped = true
    this.unsubscribe()
    this.stopTicking()
    for (const { job } of this.activeJobs.values()) job.quit()
    const ended = Promise.all([this.ticking, this.running()])
    await bounded(ended, { ms: STOP_MS, clock: this.deps.clock }).catch(() => {}) // the quit goes on
  }

  /** Claims as many jobs as may run at once. */
  tick(): Promise<void> {
    this.passAgain = true
    this.ticking ??= this.runPasses()
    return this.ticking
  }

  /** Resolves when no job is running. */
  async running(): Promise<void> {
    await Promise.all([...this.activeJobs.values()].map(({ ended }) => ended))
  }

  private async runPasses(): Promise<void> {
    await this.pruned
    while (this.passAgain) {
      this.passAgain = false
      await this.claimJobs()
    }
    this.ticking = undefined
  }

  private async claimJobs(): Promise<void> {
    const { server, log } = this.deps
    const free = AT_ONCE - this.activeJobs.size
    if (this.stopped || !server.me() || free <= 0) return
    let step = 'restart'
    try {
      await server.restart()
      step = 'claim'
      const rows = await server.claim(free)
      for (const row of rows) if (!this.activeJobs.has(row.id)) this.startJob(row)
    } catch (error) {
      log(`image.job.${step}-failed`, null, { error: errText(error) })
    }
  }

  private startJob(row: PcJobRow): void {
    const job = new ReceivedJob(row, this.deps.server, this.deps.clock)
    const ended = this.handle(job).then(() => {
      this.activeJobs.delete(row.id)
      void this.tick() // the next job may now start
    })
    this.activeJobs.set(row.id, { job, ended })
  }

  private async handle(job: ReceivedJob): Promise<void> {
    const { images, ...deps } = this.deps
    try {
      if (this.stopped) throw new Stopped('it was claimed while the application quit')
      const [service, { receiveJob }] = await Promise.all([images(), import('./receive-job')])
      await receiveJob(job, { ...deps, images: service, questions: this.questions })
    } catch (error) {
      deps.log('image.job.failed', null, { job: job.id, error: errText(error) })
      // Tell the sender, which otherwise waits until its time limit.
      await job.retry(() => deps.server.set(job.id, 'failed')).catch(() => {})
    }
  }
}

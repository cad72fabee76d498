import { directPixels } from './direct-pixels'
import { PixelThread } from './pixel-thread'
import type { PixelTask } from './pixel-worker'
import type { Pixels } from './pixels'

/** One for each node that a graph runs at once. A large photo needs more than a gigabyte. */
const MAX_THREADS = 3
const IDLE_MS = 30_000
/** The largest JPEG needs 700 MB of heap. Its pixels are outside the heap. */
const HEAP_MB = 2048

interface Job {
  task: PixelTask
  /** Set while the job runs. */
  thread?: PixelThread
  resolve(output: unknown): void
  reject(error: Error): void
}

/** Starts worker threads on demand and ends idle ones. */
class PixelThreads implements Pixels {
  private readonly threads = new Set<PixelThread>()
  private readonly idle = new Map<PixelThread, NodeJS.Timeout>()
  /** In order of arrival. */
  private readonly waiting = new Set<Job>()
  private stopped = false

  constructor(
    private readonly workerPath: string,
    private readonly idleMs: number,
    private readonly heapMb: number,
  ) {}

  run: Pixels['run'] = async (name, input, signal) => {
    if (this.stopped || signal?.aborted) throw new Error('cancelled')
    let cancel = () => {}
    const output = new Promise<unknown>((resolve, reject) => {
      const job: Job = { task: { name, input }, resolve, reject }
      cancel = () => this.cancel(job)
      this.waiting.add(job)
    })
    signal?.addEventListener('abort', cancel)
    this.startNextJob()
    try {
      return (await output) as never
    } finally {
      signal?.removeEventListener('abort', cancel)
    }
  }

  async stop(): Promise<void> {
    this.stopped = true
    for (const job of this.waiting) this.cancel(job)
    await Promise.all([...this.threads].map((thread) => thread.end()))
  }

  private cancel(job: Job): void {
    if (this.waiting.delete(job)) job.reject(new Error('cancelled'))
    void job.thread?.end()
  }

  /** Starts the oldest waiting job if a thread is free. */
  private startNextJob(): void {
    const [job] = this.waiting
    const thread = job && this.freeThread()
    if (!thread) return
    this.waiting.delete(job)
    job.thread = thread
    const done = () => {
      job.thread = undefined
      this.addIdle(thread)
    }
    thread.run(job.task).then(job.resolve, job.reject).then(done)
  }

  private freeThread(): PixelThread | undefined {
    // A thread that is about to end remains in both lists for a moment.
    const idleThread = [...this.idle.keys()].find(({ lost }) => !lost)
    if (idleThread) {
      this.removeIdle(idleThread)
      return idleThread
    }
    if (this.threads.size === MAX_THREADS) return undefined
    const thread = new PixelThread(this.workerPath, this.heapMb)
    this.threads.add(thread)
    thread.ended.then(() => {
      this.threads.delete(thread)
      this.removeIdle(thread)
      this.startNextJob()
    })
    return thread
  }

  private addIdle(thread: PixelThread): void {
    if (thread.lost) return
    this.idle.set(
      thread,
      setTimeout(() => thread.end(), this.idleMs),
    )
    this.startNextJob()
  }

  private removeIdle(thread: PixelThread): void {
    clearTimeout(this.idle.get(thread))
    this.idle.delete(thread)
  }
}

/** Runs pixel jobs on worker threads, or on this thread if there is no worker program. */
export const startPixels = (workerPath?: string, { idleMs = IDLE_MS, heapMb = HEAP_MB } = {}): Pixels =>
  workerPath ? new PixelThreads(workerPath, idleMs, heapMb) : directPixels()

import { Worker } from 'node:worker_threads'
import type { PixelAnswer, PixelTask } from './pixel-worker'
import { PICTURE_COPY } from './texts'

/** A worker thread that does one job at a time. */
export class PixelThread {
  /** Whether the thread has ended or is ending, and accepts no more jobs. */
  lost = false
  /** Resolves when the thread has ended for any reason. */
  readonly ended: Promise<unknown>
  private readonly worker: Worker
  private resolveJob: (answer: PixelAnswer) => void = () => {}

  constructor(workerPath: string, heapMb: number) {
    this.worker = new Worker(workerPath, { resourceLimits: { maxOldGenerationSizeMb: heapMb } })
    this.worker.on('message', (answer: PixelAnswer) => this.resolveJob(answer))
    this.worker.on('error', ({ code }: NodeJS.ErrnoException) =>
      this.markLost(code === 'ERR_WORKER_OUT_OF_MEMORY' ? PICTURE_COPY.noMemory : PICTURE_COPY.crashed),
    )
    this.ended = new Promise((resolve) => this.worker.on('exit', resolve))
    this.ended.then(() => this.markLost(PICTURE_COPY.crashed))
  }

  async run(task: PixelTask): Promise<unknown> {
    const answer = await new Promise<PixelAnswer>((resolve) => {
      this.resolveJob = resolve
      this.worker.postMessage(task)
    })
    if ('error' in answer) throw new Error(answer.error)
    return answer.output
  }

  /** Terminates the thread. Its job rejects with "cancelled". */
  end(): Promise<unknown> {
    this.markLost('cancelled')
    return this.worker.terminate()
  }

  private markLost(error: string): void {
    this.lost = true
    this.resolveJob({ error })
  }
}

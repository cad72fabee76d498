import { type Fields, finite, type LocalWorkerState, text } from '@pelmoria/contract'
import { bounded, cut } from '../../core'
import type { LineProgram } from '../../process'
import type { MediaBytes } from '../flow/media-bytes'
import { sniff } from '../media/media-types'
import { startWorker, type WorkerPlaces } from './start-worker'
import { WORKER_COPY } from './texts'

const HALT_MS = 5000
/** How long the child may take to end once it was told to. */
const EXIT_MS = 3000
const DETAIL_LENGTH = 300
const LOGGED_STDERR = 600

/** A model as the worker script loads it. */
interface WorkerModel {
  /** The folder of the model's weights. */
  dir: string
  dtype: string
  variant?: string
  vram_gb: number
  guidance: number
  no_safety_checker?: true
  extra?: Readonly<Record<string, number>>
}

export interface WorkerJob {
  model: WorkerModel
  prompt: string
  width: number
  height: number
  steps: number
  seed: number
  n: number
}

interface WorkerProgress {
  image: number
  step: number
  steps: number
}

export interface LocalWorkerDeps extends WorkerPlaces {
  /** The runtime's Python interpreter. Null if the runtime is not installed. */
  python(): string | null
  onState(state: LocalWorkerState): void
  log(kind: string, detail: object): void
  startMs?: number
  /** Time limit of a job. */
  jobMs?: number
  /** The child process exits after this long without a job. */
  idleMs?: number
  /** How long a cancelled job may go on before the child process is killed. */
  graceMs?: number
}

interface PendingJob {
  images: MediaBytes[]
  timer?: NodeJS.Timeout
  onProgress?(progress: WorkerProgress): void
  end(result: MediaBytes[] | Error): void
}

/** Makes pictures in a child process. It starts with the first job and exits after a while without one. */
export class LocalWorker {
  readonly #deps: LocalWorkerDeps
  readonly #pending = new Map<string, PendingJob>()
  /** Child processes that were told to exit but still run. */
  readonly #leaving = new Set<LineProgram>()
  #child: LineProgram | null = null
  #state: LocalWorkerState = 'stopped'
  /** The id of the running job. */
  #current: string | null = null
  #idleTimer?: NodeJS.Timeout
  #jobs = 0

  constructor(deps: LocalWorkerDeps) {
    this.#deps = deps
  }

  get state(): LocalWorkerState {
    return this.#state
  }

  generate(
    request: WorkerJob,
    signal: AbortSignal,
    onProgress?: PendingJob['onProgress'],
  ): Promise<MediaBytes[]> {
    if (signal.aborted) return Promise.reject(new Error(WORKER_COPY.cancelled))
    clearTimeout(this.#idleTimer)
    this.#jobs += 1
    const id = `j${this.#jobs}`
    return new Promise((resolve, reject) => {
      const cancel = () => this.#cancel(id)
      signal.addEventListener('abort', cancel, { once: true })
      this.#pending.set(id, {
        images: [],
        onProgress,
        end(result) {
          signal.removeEventListener('abort', cancel)
          if (result instanceof Error) reject(result)
          else resolve(result)
        },
      })
      void this.#send(id, request)
    })
  }

  /** Tells the child process to exit and waits for its end. */
  async halt(): Promise<void> {
    this.stop()
    const gone = Promise.all([...this.#leaving].map(({ ended }) => ended))
    await bounded(gone, { ms: HALT_MS }).catch(() => {}) // a process that cannot be killed must not block the caller
  }

  /** Tells the child process to exit. */
  stop(): void {
    clearTimeout(this.#idleTimer)
    const child = this.#child
    if (!child) return
    this.#leaving.add(child)
    void child.ended.then(() => this.#leaving.delete(child))
    this.#dropChild(WORKER_COPY.exited(null))
    child.write({ op: 'exit' })
    child.close(EXIT_MS)
  }

  async #send(id: string, request: WorkerJob): Promise<void> {
    try {
      this.#set(this.#child ? 'busy' : 'starting')
      this.#child ??= this.#start()
      const child = this.#child
      await child.ready
      if (this.#pending.has(id)) child.write({ op: 'generate', id, ...request })
    } catch (error) {
      this.#finish(id, error as Error)
    }
  }

  #start(): LineProgram {
    const { startMs = 180_000, log, ...deps } = this.#deps
    const python = deps.python()
    if (!python) throw new Error(WORKER_COPY.notInstalled)
    const child: LineProgram = startWorker({
      ...deps,
      python,
      startMs,
      onMessage: (message) => this.#child === child && this.#onMessage(message),
    })
    void child.ended.then(({ reason, code, stderr }) => {
      if (this.#child !== child) return
      log('image.local.worker.exited', { code, stderr: stderr.slice(-LOGGED_STDERR) })
      this.#dropChild(reason)
    })
    return child
  }

  /** Rejects the child's jobs, and ignores what the child still sends. */
  #dropChild(reason: string): void {
    this.#child = null
    this.#current = null
    this.#set('stopped')
    for (const id of [...this.#pending.keys()]) this.#finish(id, new Error(reason))
  }

  #cancel(id: string): void {
    this.#child?.write({ op: 'cancel', id })
    this.#finish(id, new Error(WORKER_COPY.cancelled))
    if (this.#current === id) setTimeout(() => this.#killIfRunning(id), this.#deps.graceMs ?? 15_000).unref()
  }

  #killIfRunning(id: string): void {
    if (this.#current === id) this.#child?.kill()
  }

  #onMessage(message: Fields): void {
    const { type } = message
    const id = text(message.id) ?? ''
    const job = this.#pending.get(id)
    if (type === 'ready') this.#set(this.#pending.size > 0 ? 'busy' : 'ready')
    if (type === 'started') this.#current = id
    const ended = type === 'done' || type === 'error'
    if (ended && this.#current === id) this.#current = null
    if (!job) return // the job was cancelled

    if (type === 'started') {
      job.timer ??= setTimeout(() => {
        this.#finish(id, new Error(WORKER_COPY.jobTimeout))
        this.#killIfRunning(id)
      }, this.#deps.jobMs ?? 3_600_000)
    } else if (type === 'progress') {
      const [image = 0, step = 0, steps = 0] = [message.image, message.step, message.steps].map(finite)
      job.onProgress?.({ image, step, steps })
    } else if (type === 'image') {
      const data = Buffer.from(text(message.data) ?? '', 'base64')
      if (sniff(data) === 'image/png') job.images.push({ mediaType: 'image/png', data })
    } else if (ended) this.#finish(id, resultOf(message, job.images))
  }

  #finish(id: string, result: MediaBytes[] | Error): void {
    const job = this.#pending.get(id)
    if (!job) return
    this.#pending.delete(id)
    clearTimeout(job.timer)
    job.end(result)
    if (this.#child) this.#set(this.#pending.size > 0 ? 'busy' : 'ready')
    else this.#set('stopped')
    this.#armIdle()
  }

  /** Stops the idle worker after some time, since its model takes a lot of memory. */
  #armIdle(): void {
    clearTimeout(this.#idleTimer)
    if (this.#pending.size > 0 || !this.#child) return
    this.#idleTimer = setTimeout(() => this.stop(), this.#deps.idleMs ?? 300_000).unref()
  }

  #set(state: LocalWorkerState): void {
    if (state === this.#state) return
    this.#state = state
    this.#deps.onState(state)
  }
}

const FAILED = new Map<unknown, string>([
  ['load', WORKER_COPY.load],
  ['bad_request', WORKER_COPY.badRequest],
])

const resultOf = ({ type, code, message }: Fields, images: MediaBytes[]): MediaBytes[] | Error => {
  if (type === 'done') return images.length > 0 ? images : new Error(WORKER_COPY.noImage)
  if (code === 'cancelled' || code === 'oom') return new Error(WORKER_COPY[code])
  const what = FAILED.get(code) ?? WORKER_COPY.internal
  return new Error(`${what} · ${cut(String(message), DETAIL_LENGTH)}`)
}

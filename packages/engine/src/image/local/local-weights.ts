import path from 'node:path'
import { fields, type LocalModelState } from '@pelmoria/contract'
import {
  bounded,
  companyNetworkTrouble,
  failureText,
  isLineDown,
  readJson,
  SerialQueue,
  Stopped,
} from '../../core'
import type { LocalModel } from './catalog'
import {
  type DownloadOptions,
  downloadWeights,
  MARKER,
  removeFolder,
  sizeOf,
  stagingOf,
} from './download-weights'
import { WEIGHTS_COPY } from './texts'

export interface LocalWeightsDeps extends Pick<DownloadOptions, 'fetch' | 'sleep' | 'free'> {
  modelsRoot: string
  /** The person's token of the model hub. */
  token(): Promise<string | null>
  /** Called after each change of a model's state. */
  onChange(): void
}

interface Download {
  cancel: AbortController
  progress: number
  ended: Promise<void>
}

/** Stores the weights of local models, and runs one download per model at a time. */
export class LocalWeights {
  readonly #deps: LocalWeightsDeps
  readonly #downloads = new Map<string, Download>()
  readonly #errors = new Map<string, string>()
  /** Serializes changes of the models' folders. */
  readonly #folders = new SerialQueue()

  constructor(deps: LocalWeightsDeps) {
    this.#deps = deps
  }

  dirOf({ dir }: LocalModel): string {
    return path.join(this.#deps.modelsRoot, dir)
  }

  /**
   * Whether the model's files are complete. Compares only their sizes, since digests are verified before the folder
   * gets its final name.
   */
  ready(model: LocalModel): boolean {
    const folder = this.dirOf(model)
    const { repo, revision } = fields(readJson(path.join(folder, MARKER)))
    const current = model.revision ? revision === model.revision : repo === model.repo
    return current && model.files.every(([file, size]) => sizeOf(path.join(folder, file)) === size)
  }

  state(model: LocalModel): LocalModelState {
    const running = this.#running(model.id)
    if (running) return { state: 'downloading', progress: running.progress, error: null }
    if (this.ready(model)) return { state: 'ready', progress: null, error: null }
    return { state: 'missing', progress: null, error: this.#errors.get(model.id) ?? null }
  }

  get downloading(): boolean {
    return this.#downloads.size > 0
  }

  /** Downloads the model if necessary. The signal only ends this caller's wait. */
  async download(model: LocalModel, signal?: AbortSignal): Promise<void> {
    if (this.ready(model)) return
    if (signal?.aborted) throw new Error(WEIGHTS_COPY.cancelled)
    const { ended } = this.#running(model.id) ?? this.#start(model)
    await bounded(ended, { signal }).catch((error) => {
      throw error instanceof Stopped ? new Error(WEIGHTS_COPY.cancelled) : error
    })
  }

  /** Cancels one download, or all. The next one continues with what has arrived. */
  async cancel(id?: string): Promise<void> {
    const downloads = [...this.#downloads].filter(([model]) => id === undefined || model === id)
    for (const [, { cancel }] of downloads) cancel.abort()
    if (downloads.length > 0) this.#deps.onChange()
    await Promise.allSettled(downloads.map(([, { ended }]) => ended))
  }

  async remove(model: LocalModel): Promise<void> {
    void this.cancel(model.id)
    const folder = this.dirOf(model)
    await this.#folders.run(model.id, async () => {
      await removeFolder(folder)
      await removeFolder(stagingOf(folder))
    })
    this.#errors.delete(model.id)
    this.#deps.onChange()
  }

  /** The model's download, unless it was cancelled. A new download waits until a cancelled one has ended. */
  #running(id: string): Download | undefined {
    const download = this.#downloads.get(id)
    return download?.cancel.signal.aborted ? undefined : download
  }

  #start(model: LocalModel): Download {
    const { id } = model
    const cancel = new AbortController()
    const ended = this.#folders
      .run(id, () => this.#run(model, download))
      .catch((error) => {
        if (cancel.signal.aborted) throw new Error(WEIGHTS_COPY.cancelled)
        const why =
          companyNetworkTrouble(error) ?? (isLineDown(error) ? WEIGHTS_COPY.offline : failureText(error))
        this.#errors.set(id, why)
        throw new Error(why)
      })
      .finally(() => {
        if (this.#downloads.get(id) === download) this.#downloads.delete(id)
        this.#deps.onChange()
      })
    ended.catch(() => {}) // the state reports the failure if no caller waits
    const download: Download = { cancel, progress: 0, ended }
    this.#errors.delete(id)
    this.#downloads.set(id, download)
    this.#deps.onChange()
    return download
  }

  /** Downloads the files of one model. */
  async #run(model: LocalModel, download: Download): Promise<void> {
    const { fetch, sleep, free, onChange } = this.#deps
    const { signal } = download.cancel
    signal.throwIfAborted()
    const token = model.gated ? await this.#deps.token() : null
    const onProgress = (fraction: number) => {
      const progress = Math.floor(fraction * 1000) / 1000
      if (progress === download.progress) return
      download.progress = progress
      onChange()
    }
    await downloadWeights(model, this.dirOf(model), { fetch, sleep, free, signal, token, onProgress })
  }
}

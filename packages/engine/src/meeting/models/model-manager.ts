/*
 * Keeps track of which speech models are on disk and downloads those that are missing. The
 * constructor picks the folder and starts copying an earlier cache into it; `state` and `download`
 * wait for that copy before they look at the disk. Whether a model is ready is decided by its
 * files, while the map of states only adds what the disk cannot tell: a running download's
 * progress and the last error. Each change of state passes through `#update`, which also tells the
 * listeners.
 */
import path from 'node:path'
import type { MeetingModelView } from '@pelmoria/contract'
import { failureText } from '../../core'
import {
  createCacheFolder,
  getSpeechModelCacheDirCandidates,
  migrateSpeechModelCacheIfNeeded,
} from './cache-folder'
import { SPEECH_MODELS, type SpeechModel } from './catalog'
import { downloadModel, isComplete } from './model-download'

export const MODELS_MISSING = 'meeting_models_missing'

interface ModelState {
  id: string
  status: MeetingModelView['state']
  /** The downloaded fraction, rounded to two decimals. Null when nothing is downloading. */
  progress: number | null
  /** Why the last download failed. */
  error: string | null
}

interface ModelManagerOptions {
  modelsDir: string
  catalog?: readonly SpeechModel[]
  fetch?: typeof fetch
  sleep?(ms: number): Promise<unknown>
}

/** The progress is -1 when the model is not downloading. */
type ProgressListener = (modelId: string, progress: number) => void

/** Manages the speech models on disk: reports their states, and runs one download per model at a time. */
export class ModelManager {
  /** The folder in use. On Windows it may differ from the requested one, if that path has letters outside ASCII. */
  readonly modelsDir: string
  readonly #options: ModelManagerOptions
  /**
   * Started in the constructor but not awaited there. Without waiting for it, a model still being
   * copied would look missing and be downloaded again.
   */
  readonly #migration: Promise<void>
  readonly #states = new Map<string, ModelState>()
  readonly #downloads = new Map<string, Promise<void>>()
  readonly #listeners = new Set<ProgressListener>()
  /**
   * Shared by all downloads and never renewed, so a stopped manager cannot download again.
   */
  readonly #stopped = new AbortController()

  constructor(options: ModelManagerOptions) {
    // Throws if none of the candidates can be created, so a manager always has an existing folder.
    const folder = createCacheFolder(getSpeechModelCacheDirCandidates(options.modelsDir))
    this.#options = options
    this.modelsDir = folder.dir
    this.#migration = migrateSpeechModelCacheIfNeeded(folder)
  }

  onProgress(listener: ProgressListener): () => void {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  model(id: string): SpeechModel | undefined {
    return (this.#options.catalog ?? SPEECH_MODELS).find((model) => model.id === id)
  }

  dirOf(id: string): string {
    return path.join(this.modelsDir, this.#getModelOrThrow(id).id)
  }

  async state(id: string): Promise<ModelState> {
    await this.#migration
    const last = this.#states.get(id)
    // Checked before the disk, because an old or partial folder says nothing about a running
    // download. The copy keeps callers from changing the stored state.
    if (last?.status === 'downloading') return { ...last }
    if (isComplete(this.#getModelOrThrow(id), this.dirOf(id)))
      return { id, status: 'ready', progress: null, error: null }
    return { id, status: 'missing', progress: null, error: last?.error ?? null }
  }

  download(id: string): Promise<void> {
    // Later callers get the same promise, and with it the same failure. The entry is removed once
    // the download settles, so a failed one can be tried again. That removal runs asynchronously,
    // hence always after the `set` below.
    const running =
      this.#downloads.get(id) ?? this.#downloadIfMissing(id).finally(() => this.#downloads.delete(id))
    this.#downloads.set(id, running)
    return running
  }

  /** Aborts all downloads. Later ones fail at once. */
  async stop(): Promise<void> {
    this.#stopped.abort()
    // Waits for the clean-up too, and does not reject when the aborted downloads do.
    await Promise.allSettled(this.#downloads.values())
  }

  #getModelOrThrow(id: string): SpeechModel {
    const model = this.model(id)
    if (!model) throw new Error(`Unknown model: ${id}`)
    return model
  }

  async #downloadIfMissing(id: string): Promise<void> {
    const [model, dir] = [this.#getModelOrThrow(id), this.dirOf(id)]
    await this.#migration
    if (!isComplete(model, dir)) {
      const { fetch, sleep } = this.#options
      const onProgress = (fraction: number) => {
        // Rounding to whole percents limits the notices: 160,000 of 320,090 bytes gives 0.5, and
        // further chunks stay silent until 0.51.
        const progress = Math.round(fraction * 100) / 100
        if (progress !== this.#states.get(id)?.progress) this.#update(id, 'downloading', { progress })
      }
      try {
        // Marks the model as downloading before any request, so that the state is right while the
        // listing is being fetched.
        onProgress(0)
        await downloadModel(model, dir, { fetch, sleep, signal: this.#stopped.signal, onProgress })
      } catch (error) {
        this.#update(id, 'missing', { error: failureText(error) })
        throw error
      }
    }
    // Also reached when the files were already complete, so listeners get a closing -1 in that
    // case as well.
    this.#update(id, 'ready')
  }

  #update(id: string, status: ModelState['status'], details?: Partial<ModelState>): void {
    // Built anew each time, so starting a download clears the error of the previous one.
    const state = { id, status, progress: null, error: null, ...details }
    this.#states.set(id, state)
    for (const listener of this.#listeners) listener(id, state.progress ?? -1)
  }
}

export type Models = Pick<ModelManager, 'state' | 'dirOf' | 'model'>

/** The path of the model's first file. */
export const meetingModelFile = (models: Models, id: string): string => {
  // Covers both an unknown id and a model without files.
  const file = models.model(id)?.files[0]
  if (!file) throw new Error(`meeting_model_unknown:${id}`)
  return path.join(models.dirOf(id), file.name)
}

/**
 * True for an empty list of ids. An unknown id makes it reject instead of returning false.
 */
export const meetingModelsReady = async (
  models: Pick<Models, 'state'>,
  ids: readonly string[],
): Promise<boolean> =>
  (await Promise.all(ids.map((id) => models.state(id)))).every(({ status }) => status === 'ready')

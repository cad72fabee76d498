/*
 * Coordinates the installer, the weights, the worker process and the hub token behind one object.
 * A picture request passes through `generate`, which requires an installed runtime, waits for the
 * weights and then hands a job to the worker. The parts report their changes to a shared callback,
 * which gathers them into one delayed status event. `stop` sets a flag that makes the runtime
 * count as not installed, so later requests fail at the same check as on a PC without one.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import type { LocalImageStatus } from '@pelmoria/contract'
import { type Core, errorText, Stopped, type Timer } from '../../core'
import { HARNESS_COPY } from '../../harness'
import { repoPage } from '../../model-hub'
import type { ImageKeys } from '../../vault'
import type { MediaBytes } from '../flow/media-bytes'
import type { ModelAdapter, ModelRequest } from '../flow/model-adapter'
import { bytesOf, LOCAL_MODELS, type LocalModel, localModel } from './catalog'
import { freeBytes } from './free-bytes'
import { HubToken } from './hub-token'
import { type LocalRuntime, localAdapter } from './local-adapter'
import { type Installed, LocalInstaller } from './local-installer'
import { LocalWeights } from './local-weights'
import { LocalWorker, type WorkerJob } from './local-worker'
import { modelNote } from './model-note'
import { ENV_BYTES } from './pick-target'
import { localRoots } from './plan-install'
import { LOCAL_COPY, WORKER_COPY } from './texts'
import { ThisPc, type ThisPcDeps } from './this-pc'

/** Changes within this time are reported in one event. */
const REPORT_DELAY_MS = 100

export interface LocalImageDeps extends ThisPcDeps, Pick<Core, 'dataDir' | 'clock' | 'emit'> {
  log(kind: string, detail: object): void
  keys?: ImageKeys
  /** The worker script. */
  script: string
  models?: readonly LocalModel[]
  fetch?: typeof fetch
}

/** Makes pictures on this PC. Owns the runtime, the models' weights and the worker process. */
export class LocalImage implements LocalRuntime {
  readonly #deps: LocalImageDeps
  readonly #roots: ReturnType<typeof localRoots>
  readonly #models: readonly LocalModel[]
  readonly #pc: ThisPc
  readonly #token: HubToken
  readonly #installer: LocalInstaller
  readonly #weights: LocalWeights
  readonly #worker: LocalWorker
  #reportTimer: Timer | null = null
  #stopped = false

  constructor(deps: LocalImageDeps) {
    const { dataDir, keys, script, fetch, log, models = LOCAL_MODELS } = deps
    // Shared by the installer, the weights and the worker, so a change in any of them leads to the
    // same delayed event.
    const onChange = () => this.#scheduleReport()
    this.#deps = deps
    this.#roots = localRoots(dataDir)
    this.#models = models
    this.#pc = new ThisPc(deps)
    this.#token = new HubToken(keys)
    this.#installer = new LocalInstaller({ ...this.#roots, script, onChange })
    // The token is passed as a function, so one that is set or cleared later is seen without
    // rebuilding this object.
    this.#weights = new LocalWeights({ ...this.#roots, fetch, token: () => this.#token.get(), onChange })
    this.#worker = new LocalWorker({
      ...this.#roots,
      script,
      scratch: path.join(this.#roots.root, 'scratch'),
      // Looked up through `#installed`, so the worker finds a Python installed after construction,
      // and none after `stop`.
      python: () => this.#installed()?.python ?? null,
      onState: onChange,
      log,
    })
  }

  /** Whether an install or a download is under way. */
  get fetching(): boolean {
    // Any phase other than idle counts, so a removal under way does too.
    return this.#installer.state.phase !== 'idle' || this.#weights.downloading
  }

  /** The models that can be used now. */
  adapters(): ModelAdapter[] {
    const installed = this.#installed()
    if (!installed) return []
    return this.#models.flatMap((model) => {
      const ready = this.#weights.ready(model)
      // A gated model needs the token only for its download. Once its weights are ready, it stays
      // on offer without one.
      if (model.gated && !ready && !this.#token.isSet) return []
      return localAdapter(model, this, modelNote(model, installed, this.#pc.target, ready))
    })
  }

  /** Bytes to download before the model can be used. */
  missingBytes(id: string): number {
    // Zero for an unknown id as well as for a ready model. Otherwise the full size, even if part
    // of an earlier download is still on disk.
    const model = localModel(id, this.#models)
    return model && !this.#weights.ready(model) ? bytesOf(model) : 0
  }

  /** Makes a picture. Downloads the model first if necessary. */
  async generate(model: LocalModel, request: ModelRequest, signal: AbortSignal): Promise<MediaBytes[]> {
    if (!this.#installed()) throw new Error(WORKER_COPY.notInstalled)
    // A run with missing weights waits here for the whole download, and the signal is passed on so
    // that the caller can abort it.
    await this.#weights.download(model, signal)
    return this.#worker.generate(jobOf(model, this.#weights.dirOf(model), request), signal)
  }

  async status(refresh = false): Promise<LocalImageStatus> {
    const { target, uv } = await this.#pc.examine(refresh)
    const { root } = this.#roots
    const free = await freeBytes(root)
    // Asks the installer directly instead of `#installed`, so the status still tells of an
    // installation after `stop`.
    const installed = this.#installer.installed()
    // A PC that cannot run the models has no target to read from, so its hardware fields become
    // null.
    const { device, gpu, vramGb, warnings } = target.ok
      ? target
      : { device: null, gpu: null, vramGb: null, warnings: [] }
    return {
      supported: target.ok,
      ...(!target.ok && { reason: target.reason }),
      device: installed?.device ?? device,
      gpu,
      vramGb,
      warnings,
      uv: uv !== null,
      ...this.#roots,
      freeBytes: free,
      envBytes: ENV_BYTES[device ?? 'cpu'],
      installed: installed && { device: installed.device, torch: installed.torch, at: installed.at },
      removable: Object.values(this.#roots).some(existsSync),
      ...this.#installer.state,
      worker: this.#worker.state,
      token: this.#token.isSet,
      models: this.#models.map((model) => ({
        id: model.id,
        label: model.label,
        bytes: bytesOf(model),
        vramGb: model.vramGb,
        license: model.license.name,
        licenseUrl: repoPage(model.repo),
        licenseNote: model.license.note,
        gated: model.gated,
        ...this.#weights.state(model),
      })),
    }
  }

  /** Resolves when the installation has begun. The status reports its progress. */
  async install(): Promise<void> {
    const { log } = this.#deps
    // Examines the PC afresh, so a uv that was installed since the last look is found.
    const { target, uv } = await this.#pc.examine(true)
    if (!target.ok) throw new Error(target.reason)
    if (!uv) throw new Error(HARNESS_COPY.noUv)
    const blocked = await this.#installer.blocked(ENV_BYTES[target.device])
    if (blocked) throw new Error(blocked)
    // `stop` may have been called during the awaits above. Without this check, an installation
    // would begin after the shutdown.
    if (this.#stopped) throw new Stopped()
    // Not awaited, since the caller only waits for the start. The installer gets a way to halt the
    // worker, which may be running from the environment that is about to be replaced.
    const done = this.#installer.install({ uv, target }, () => this.#worker.halt())
    log('image.local.install.started', { device: target.device, index: target.torchBackend })
    // Handles both outcomes, so a failed installation is logged and does not become an unhandled
    // rejection.
    done.then(
      () => log('image.local.install.done', { device: this.#installer.installed()?.device ?? null }),
      (error) => log('image.local.install.failed', { error: errorText(error) }),
    )
  }

  /** Starts removing the runtime and all weights. */
  uninstall(): void {
    const { log } = this.#deps
    // The worker and the downloads use the folders that are to be removed, so the installer is
    // given a way to end both.
    const release = () => Promise.all([this.#worker.halt(), this.#weights.cancel()])
    this.#installer.uninstall(release).then(
      () => log('image.local.uninstalled', {}),
      (error) => log('image.local.uninstall.failed', { error: errorText(error) }),
    )
  }

  /** Cancels one download. Without a model, cancels the installation and all downloads. */
  cancel(model?: string): void {
    if (!model) this.#installer.cancel()
    // An empty id becomes undefined, in step with the check above: it means all downloads, not one
    // with an empty name.
    void this.#weights.cancel(model || undefined)
  }

  /** Starts the download of a model. */
  download(id: string): void {
    const model = this.#modelOrThrow(id)
    if (!this.#installed()) throw new Error(LOCAL_COPY.notInstalled)
    this.#deps.log('image.local.download', { model: id })
    this.#weights.download(model).catch(() => {}) // the status reports the failure
  }

  async removeModel(id: string): Promise<void> {
    const model = this.#modelOrThrow(id)
    // The worker may have the model loaded, so it is halted before the files go. The next picture
    // has to start it again.
    await this.#worker.halt()
    await this.#weights.remove(model)
  }

  async setToken(token: unknown): Promise<void> {
    // Throws for a malformed token or a missing key store, so the log and the report follow only a
    // token that was kept. The log entry leaves the token out.
    await this.#token.set(token)
    this.#deps.log('image.local.token.set', {})
    this.#scheduleReport()
  }

  clearToken(): void {
    this.#token.clear()
    this.#deps.log('image.local.token.cleared', {})
    this.#scheduleReport()
  }

  /** Stops everything and refuses new work. */
  async stop(): Promise<void> {
    // Set before the first await, so that work waiting elsewhere sees it as soon as it resumes.
    this.#stopped = true
    if (this.#reportTimer) this.#deps.clock.clearTimeout(this.#reportTimer)
    await Promise.all([this.#weights.cancel(), this.#installer.stop(), this.#worker.halt()])
  }

  /** Null after `stop`, so that nothing starts any more. */
  #installed(): Installed | null {
    return this.#stopped ? null : this.#installer.installed()
  }

  #modelOrThrow(id: string): LocalModel {
    const model = localModel(id, this.#models)
    if (!model) throw new Error(LOCAL_COPY.unknownModel)
    return model
  }

  #scheduleReport(): void {
    // The first change starts the timer and later ones join it: changes at 0, 40 and 90 ms give a
    // single report at 100 ms. The timer is not restarted, so steady progress cannot put the
    // report off forever.
    if (this.#reportTimer || this.#stopped) return
    this.#reportTimer = this.#deps.clock.setTimeout(() => {
      // Cleared before the status is read, so a change during that read schedules another report
      // and is not lost.
      this.#reportTimer = null
      this.#report().catch(() => {}) // pages read the status when they open
    }, REPORT_DELAY_MS)
    // A waiting report should not keep the process alive. The call is optional because a clock's
    // timer may lack `unref`.
    this.#reportTimer.unref?.()
  }

  async #report(): Promise<void> {
    const status = await this.status()
    // Reading the status takes time, and `stop` may have come in between; nothing is emitted after
    // it.
    if (!this.#stopped) this.#deps.emit({ type: 'image.local', status })
  }
}

/**
 * Turns a request into the worker's job, with the model's own values wherever a parameter is
 * absent.
 */
const jobOf = (model: LocalModel, dir: string, { prompt, params }: ModelRequest): WorkerJob => {
  const { dtype, variant, vramGb, guidance, noSafetyChecker, extra } = model
  // "1152x896" becomes width 1152 and height 896. A size without an "x", such as "512", gives
  // width 512 and height 0.
  const [width = 0, height = 0] = String(params.size ?? model.sizes[0])
    .split('x')
    .map(Number)
  return {
    model: {
      dir,
      dtype,
      ...(variant && { variant }),
      vram_gb: vramGb,
      guidance,
      ...(noSafetyChecker && { no_safety_checker: true }),
      ...(extra && { extra }),
    },
    prompt,
    width,
    height,
    steps: Number(params.steps ?? model.steps),
    seed: Number(params.seed ?? 0),
    n: Number(params.n ?? 1),
  }
}

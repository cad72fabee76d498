import { mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import {
  type Fields,
  fields,
  finite,
  isRecord,
  type LocalDevice,
  type LocalImageStatus,
  parseJson,
  text,
} from '@pelmoria/contract'
import { cut, errorText, failureText, networkTroubleIn, readJson, writeFileDurableSync } from '../../core'
import { defaultStepRun, type InstallStep, installedPython, type StepRun } from '../../python-env'
import { removeFolder } from './download-weights'
import { type freeBytes, spaceShortage } from './free-bytes'
import { type InstallPlan, type LocalRoots, planInstall, TORCH_VERSION } from './plan-install'
import { INSTALL_COPY } from './texts'

const LOG_LINES = 12
const LINE_LENGTH = 300
const DEVICES: readonly LocalDevice[] = ['cuda', 'mps', 'cpu']

interface LocalInstallerDeps extends LocalRoots {
  script: string
  /** Called after each change of the state. */
  onChange(): void
  run?: StepRun
  free?: typeof freeBytes
}

export interface Installed {
  device: LocalDevice
  torch: string
  gpu: string
  at: number
  python: string
}

/** The current step, the last lines of its output, and the last failure. */
type InstallerState = Pick<LocalImageStatus, 'phase' | 'step' | 'log' | 'error'>

/** Installs and removes the private Python runtime that makes pictures on this PC. */
export class LocalInstaller {
  readonly #deps: LocalInstallerDeps
  readonly #record: string
  #state: InstallerState = { phase: 'idle', step: null, log: [], error: null }
  #cancel = new AbortController()
  #working: Promise<void> = Promise.resolve()
  /** Undefined until it is read from the disk; null if nothing is installed. */
  #installed?: Installed | null

  constructor(deps: LocalInstallerDeps) {
    this.#deps = deps
    this.#record = path.join(deps.root, 'installed.json')
  }

  get state(): Readonly<InstallerState> {
    return this.#state
  }

  /** Null while the runtime is being replaced or removed. */
  installed(): Installed | null {
    if (this.#state.phase !== 'idle') return null
    if (this.#installed === undefined) this.#installed = this.#readInstalled()
    return this.#installed
  }

  /** The reason why an installation of this size cannot start now, or null. */
  async blocked(envBytes: number): Promise<string | null> {
    if (this.#state.phase !== 'idle') return INSTALL_COPY.busy
    const full = await spaceShortage(this.#deps.root, envBytes, this.#deps.free)
    return full && INSTALL_COPY.disk(full.needGb, full.freeGb)
  }

  /**
   * Throws when something else is in progress; the promise settles at the end of the installation. `release` stops
   * everything that uses the old runtime.
   */
  install(plan: Pick<InstallPlan, 'uv' | 'target'>, release: () => Promise<unknown>): Promise<void> {
    return this.#begin('installing', async (signal) => {
      await release()
      await this.#install(plan, signal)
    })
  }

  /** Removes the runtime and the weights of all models, after `release` has stopped everything that uses them. */
  uninstall(release: () => Promise<unknown>): Promise<void> {
    return this.#begin('uninstalling', async () => {
      await release()
      await removeFolder(this.#deps.root)
      await removeFolder(this.#deps.modelsRoot)
    })
  }

  cancel(): void {
    this.#cancel.abort()
  }

  /** Cancels an installation and waits for running steps. */
  async stop(): Promise<void> {
    this.cancel()
    await Promise.allSettled([this.#working])
  }

  #begin(phase: 'installing' | 'uninstalling', work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    if (this.#state.phase !== 'idle') throw new Error(INSTALL_COPY.busy)
    this.#set({ phase, error: null, log: [] })
    this.#cancel = new AbortController()
    this.#working = work(this.#cancel.signal).then(
      () => this.#end(null),
      (error) => {
        this.#end(failureText(error))
        throw error
      },
    )
    return this.#working
  }

  #end(error: string | null): void {
    this.#installed = undefined
    this.#set({ phase: 'idle', step: null, error })
  }

  #set(change: Partial<InstallerState>): void {
    this.#state = { ...this.#state, ...change }
    this.#deps.onChange()
  }

  async #install(plan: Pick<InstallPlan, 'uv' | 'target'>, signal: AbortSignal): Promise<void> {
    const { root, modelsRoot, script } = this.#deps
    if (signal.aborted) throw new Error(INSTALL_COPY.cancelled)
    for (const folder of [root, modelsRoot]) await mkdir(folder, { recursive: true })
    await rm(this.#record, { force: true })

    const steps = planInstall({ root, modelsRoot, script, ...plan })
    const { device, torch, name } = await this.#runSteps(steps, signal)
    const record = {
      device: deviceOf(device) ?? 'cpu',
      torch: text(torch) ?? TORCH_VERSION,
      gpu: text(name) ?? '',
      at: Date.now(),
    }
    writeFileDurableSync(this.#record, JSON.stringify(record))
    // The cache is not needed. A failure to remove it is only shown.
    await removeFolder(path.join(root, 'cache')).catch((error) => this.#line(errorText(error)))
  }

  /** Runs the steps. Returns the worker's description of itself from the last one. */
  async #runSteps(steps: readonly InstallStep[], signal: AbortSignal): Promise<Fields> {
    const { run = defaultStepRun() } = this.#deps
    const answers: Fields[] = []
    for (const [index, step] of steps.entries()) {
      const isProbe = index === steps.length - 1
      this.#set({ step: `${index + 1}/${steps.length} ${step.label}` })
      const onLine = (line: string) => {
        const answer = isProbe ? parseJson(line) : undefined
        if (isRecord(answer)) answers.push(answer)
        else this.#line(line)
      }
      const { code } = await run(step, { signal, onLine })
      if (signal.aborted) throw new Error(INSTALL_COPY.cancelled)
      if (code === 0) continue
      const why = networkTroubleIn(this.#state.log.join('\n')) ?? INSTALL_COPY.failed(step.label, code)
      throw new Error(isProbe ? INSTALL_COPY.probe : why)
    }
    const ready = answers.findLast(({ type }) => type === 'ready')
    if (!ready) throw new Error(INSTALL_COPY.probe)
    return ready
  }

  /** Adds a line to the log. */
  #line(line: string): void {
    this.#set({ log: [...this.#state.log, cut(line, LINE_LENGTH)].slice(-LOG_LINES) })
  }

  #readInstalled(): Installed | null {
    const { torch, gpu, at, ...record } = fields(readJson(this.#record))
    const device = deviceOf(record.device)
    const python = installedPython(this.#deps.root)
    if (!device || !python) return null
    return { device, torch: text(torch) ?? '', gpu: text(gpu) ?? '', at: finite(at) ?? 0, python }
  }
}

const deviceOf = (word: unknown): LocalDevice | undefined => DEVICES.find((device) => device === word)

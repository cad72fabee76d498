import { homedir } from 'node:os'
import { fileURLToPath } from 'node:url'
import type { BlenderStatus } from '@pelmoria/contract'
import { runStoppable, type Start } from '../../process'
import type { BlenderRunner } from '../flow/media-runners'
import { blenderEnv } from './blender-env'
import { findBlender } from './find-blender'

const PROBE_MS = 30_000
const KEPT_OUTPUT = 32_000

/** Path of the script when the engine runs from its sources. */
const sourceScript = (): string => fileURLToPath(new URL('./pelmoria_blender.py', import.meta.url))

/** A runner without the render script. */
type BlenderProgram = Pick<BlenderRunner, 'path' | 'run'>

export const blenderAt = (path: string, spawn?: Start): BlenderProgram => ({
  path,
  run: (args, options) => runStoppable(path, args, { ...options, keep: KEPT_OUTPUT }, spawn),
})

export interface BlenderToolDeps {
  /** Path of the render script in a build. */
  renderScript?: string
  /** Replaces the search for the program. */
  find?(): string | null
  spawn?: Start
}

/** Finds and runs the Blender that the person has installed. */
export class BlenderTool {
  readonly #deps: BlenderToolDeps
  readonly #stopped = new AbortController()
  /** Version of each program, probed once per start. */
  readonly #versions = new Map<string, Promise<string | null>>()

  constructor(deps: BlenderToolDeps = {}) {
    this.#deps = deps
  }

  /** The path of the installed program. */
  found(): string | null {
    const { find = findBlender } = this.#deps
    return find()
  }

  /** The installed Blender. Call it at each use, since the person may have installed one in the meantime. */
  current(): BlenderRunner | undefined {
    const path = this.found()
    if (path === null) return undefined
    const { renderScript = sourceScript() } = this.#deps
    return { ...blenderAt(path, this.#deps.spawn), renderScript, version: () => this.versionOf(path) }
  }

  versionOf(path: string): Promise<string | null> {
    const known = this.#versions.get(path) ?? this.probe(path)
    this.#versions.set(path, known)
    return known
  }

  async status(): Promise<BlenderStatus> {
    const path = this.found()
    return { path, version: path && (await this.versionOf(path)) }
  }

  /** The program's version; "ok" when its output names none, null when it does not run. */
  async probe(path: string): Promise<string | null> {
    const { code, output } = await blenderAt(path, this.#deps.spawn).run(['--version'], {
      cwd: homedir(),
      env: blenderEnv(process.env),
      signal: this.#stopped.signal,
      timeout: PROBE_MS,
    })
    return code === 0 ? (/Blender (\d+(?:\.\d+){1,2})/.exec(output)?.[1] ?? 'ok') : null
  }

  /** Aborts running probes and refuses new ones. */
  async stop(): Promise<void> {
    this.#stopped.abort()
    await Promise.allSettled(this.#versions.values())
  }
}

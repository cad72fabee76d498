import { arch, platform, release, totalmem } from 'node:os'
import { defaultUv } from '../../python-env'
import { type Host, type InstallTarget, pickTarget } from './pick-target'
import { defaultProbe, type Gpu } from './probe-gpu'

/** Replaced in tests to describe another PC. */
export interface ThisPcDeps {
  host?: Host
  probe?(platform: NodeJS.Platform): Promise<Gpu>
  uv?(): Promise<string | null>
}

interface Found {
  target: ReturnType<typeof pickTarget>
  /** The uv command if it works. */
  uv: string | null
}

const thisHost = (): Host => ({
  platform: platform(),
  arch: arch(),
  osRelease: release(),
  totalMemGb: totalmem() / 2 ** 30,
})

/** What the runtime needs to know about this PC. Examined at first use, which takes a moment. */
export class ThisPc {
  readonly #deps: ThisPcDeps
  #examining?: Promise<Found>
  #found?: Found

  constructor(deps: ThisPcDeps) {
    this.#deps = deps
  }

  /** The result of the last examination. Null before the first one, or if this PC cannot have a runtime. */
  get target(): InstallTarget | null {
    return this.#found?.target.ok ? this.#found.target : null
  }

  examine(again = false): Promise<Found> {
    if (again || !this.#examining) this.#examining = this.#examine()
    return this.#examining
  }

  async #examine(): Promise<Found> {
    const { host = thisHost(), probe = defaultProbe, uv = defaultUv } = this.#deps
    const [gpu, command] = await Promise.all([
      probe(host.platform).catch((): Gpu => ({ kind: 'none' })),
      uv().catch(() => null),
    ])
    this.#found = { target: pickTarget(host, gpu), uv: command }
    return this.#found
  }
}

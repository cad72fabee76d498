import { Stopped } from './bounded'

/** A service that is loaded by its first use. After the engine's stop it is no longer loaded or given out. */
export class LazyService<Service extends { stop(): Promise<void> }> {
  /** Undefined before the first use. */
  loading?: Promise<Service>
  /** Undefined until the service is ready. */
  loaded?: Service
  private stopped = false

  constructor(private readonly load: () => Promise<Service>) {}

  readonly get = async (): Promise<Service> => {
    if (this.stopped) throw new Stopped()
    this.loading ??= this.load()
    this.loaded = await this.loading
    return this.loaded
  }

  readonly stop = async (): Promise<void> => {
    this.stopped = true
    await (await this.loading)?.stop()
  }
}

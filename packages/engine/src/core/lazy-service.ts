import { Stopped } from './bounded'

/**
 * A service that is loaded by its first use; if that fails, by the next one. After the engine's stop it is no longer
 * loaded or given out.
 */
export class LazyService<Service extends { stop(): Promise<void> }> {
  /** Undefined before the first use, and after a failure. */
  loading?: Promise<Service>
  /** Undefined until the service is ready. */
  loaded?: Service
  private stopped = false

  constructor(private readonly load: () => Promise<Service>) {}

  readonly get = async (): Promise<Service> => {
    if (this.stopped) throw new Stopped()
    this.loading ??= this.load().catch((error) => {
      this.loading = undefined
      throw error
    })
    this.loaded = await this.loading
    return this.loaded
  }

  readonly stop = async (): Promise<void> => {
    this.stopped = true
    const service = await this.loading?.catch(() => undefined) // whoever asked for it has got the error
    await service?.stop()
  }
}

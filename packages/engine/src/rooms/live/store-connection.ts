import { ROOMS_LIVE_UNAVAILABLE } from '@pelmoria/contract'
import { cut, Listeners, repeat } from '../../core'
import type { ClientConfig, LiveSessionOptions, Stop } from './live-session'
import type { StoreClient } from './store/store-client'

const CONFIG_EVERY_MS = 60_000
const ERROR_MAX = 200

type FailureReason = 'off' | 'server-off' | 'start' | 'renew' | 'signals'

export const shortError = (error: unknown): string =>
  cut(error instanceof Error ? error.message : String(error), ERROR_MAX)

/** Starts a live session, signs it in, loads its configuration, and stops all its listeners when it ends. */
export class StoreConnection {
  readonly ready: Promise<boolean>
  readonly failures = new Listeners<[]>()
  private state: 'open' | 'failed' | 'closed' = 'open'
  private allowed: ClientConfig['rooms'] = { directText: false, files: false }
  private store: StoreClient | undefined
  private renewal: Promise<void> | undefined
  private readonly stops = new Set<Stop>()

  constructor(private readonly options: LiveSessionOptions) {
    this.ready = this.start().then(
      () => !this.isOver,
      (error: unknown) => {
        this.fail('start', error)
        return false
      },
    )
  }

  /** Whether the session has failed or was closed. */
  get isOver(): boolean {
    return this.state !== 'open'
  }

  /** The live-room features that the cloud's configuration turns on. */
  get switches(): Readonly<ClientConfig['rooms']> {
    return this.allowed
  }

  /** The client of the store, once it is signed in. */
  async signedIn(): Promise<StoreClient> {
    await this.ready
    await this.renewal // Without a sign-in, the client library would queue a write for no user and never send it.
    if (this.isOver || !this.store) throw new Error(ROOMS_LIVE_UNAVAILABLE)
    return this.store
  }

  /** Starts a listener once the session is ready. The end of the session removes the listener without calling it. */
  whenReady(start: (store: StoreClient) => Stop, unavailable?: (error: Error) => void): Stop {
    let stopped = false
    let stop: Stop | undefined
    void this.ready.then(() => {
      if (stopped || this.state === 'closed') return
      if (this.isOver || !this.store) unavailable?.(new Error(ROOMS_LIVE_UNAVAILABLE))
      else stop = this.untilSessionEnd(start(this.store))
    })
    return () => {
      stopped = true
      stop?.()
    }
  }

  private readonly refreshConfig = async (): Promise<void> => {
    if (this.isOver) return
    // After a failure the previous configuration stays.
    const config = await this.options.config().catch(() => undefined)
    if (!config || this.isOver) return
    if (config.firebase) this.setSwitches(config)
    else this.fail('server-off')
  }

  fail(why: FailureReason, error?: unknown): void {
    if (this.isOver) return
    this.state = 'failed'
    if (why !== 'off') {
      this.options.log({
        message: 'rooms live off',
        why,
        error: error === undefined ? undefined : shortError(error),
      })
    }
    this.stopAll()
    this.failures.emit()
  }

  readonly close = async (): Promise<void> => {
    if (this.state === 'closed') return
    this.state = 'closed'
    this.stopAll()
    this.failures.clear()
    await this.store?.close()
  }

  private async start(): Promise<void> {
    const { userId, clock, emulators, configEveryMs = CONFIG_EVERY_MS, log } = this.options
    const config = await this.options.config()
    if (this.isOver) return
    if (!config.firebase) return this.fail('off')
    this.setSwitches(config)
    const { openStore } = await import('./store/store-client')
    if (this.isOver) return
    const store = openStore(config.firebase, userId, clock, emulators)
    this.store = store
    await this.signIn(store)
    if (this.isOver) return

    this.untilSessionEnd(store.onSignedOut(() => this.renew(store)))
    const logPresenceError = (error: unknown) =>
      log({ message: 'presence write failed', error: shortError(error) })
    if (store.presence)
      this.untilSessionEnd(store.presence.announce(logPresenceError, () => void this.reconnect(store)))
    this.untilSessionEnd(repeat(clock, configEveryMs, this.refreshConfig))
  }

  private async signIn(store: StoreClient): Promise<void> {
    const { token } = await this.options.token()
    if (!this.isOver) await store.signIn(token)
  }

  private renew(store: StoreClient): void {
    if (this.isOver) return
    this.renewal ??= this.signInAgain(store)
      .catch((error: unknown) => this.fail('renew', error))
      .finally(() => {
        this.renewal = undefined
      })
  }

  /** Disconnects during the sign-in, since the store would refuse every listener without a user. */
  private async signInAgain(store: StoreClient): Promise<void> {
    await store.network(false)
    await this.signIn(store)
    if (!this.isOver) await store.network(true)
  }

  /**
   * After a sleep or a change of the network, the connection to the document store may be dead. The client library only
   * receives, so it would not notice. Reconnecting makes it send.
   */
  private async reconnect(store: StoreClient): Promise<void> {
    if (this.renewal) return
    await store.network(false)
    if (!this.isOver && !this.renewal) await store.network(true)
  }

  /**
   * Stores and reports whether rooms may write texts directly to the document store, and whether they may send files.
   */
  private setSwitches({ rooms }: ClientConfig): void {
    this.allowed = rooms
    this.options.onDirectText?.(rooms.directText, rooms.files)
  }

  /** Wraps an unsubscribe function so that it runs only once, at the latest when the session ends. */
  private untilSessionEnd(stop: Stop): Stop {
    const once = () => {
      if (this.stops.delete(once)) stop()
    }
    this.stops.add(once)
    return once
  }

  private stopAll(): void {
    for (const stop of [...this.stops]) stop()
  }
}

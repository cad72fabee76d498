import { existsSync } from 'node:fs'
import { runProcess } from '../process'
import { socketPath } from './daemon-socket'
import { NetworkLink } from './network-link'

const START_MS = 15_000

export interface NetworkPlaces {
  /** The daemon's program. */
  bin: string
  /** The folder in which it keeps what it knows. */
  home: string
  /** Replaces the start of the daemon. */
  startDaemon?(): Promise<unknown>
}

/** The team network's daemon on this PC, which goes on without the application. */
export class NetworkDaemon {
  private readonly stopping = new AbortController()
  /** Null where the daemon is not installed. */
  private readonly socket: string | null

  constructor(private readonly places: NetworkPlaces) {
    this.socket = existsSync(places.bin) ? socketPath(places.home) : null
  }

  /** Fires when the engine ends, and with it every wait for the daemon. */
  get stopped(): AbortSignal {
    return this.stopping.signal
  }

  readonly link = (): NetworkLink | null =>
    this.socket === null ? null : new NetworkLink(this.socket, this.places.home)

  /** Any question to the program starts a daemon that does not run. */
  readonly start = (): Promise<unknown> =>
    this.places.startDaemon?.() ??
    runProcess(this.places.bin, ['who'], {
      // The daemon inherits its outputs and would hold the answer back until it ends.
      stdio: 'ignore',
      timeout: START_MS,
      signal: this.stopped,
      env: { ...process.env, PELMORIA_NETWORK_HOME: this.places.home },
    })

  stop(): void {
    this.stopping.abort()
  }
}

import type { ChildProcess } from 'node:child_process'
import { existsSync } from 'node:fs'
import { parseTeamDirectory, type TeamDirectory } from '@pelmoria/contract'
import { runProcess, spawnProcess } from '../process'
import type { CommandServer } from '../tool-servers'
import { socketPath } from './daemon-socket'
import { NetworkLink } from './network-link'

const START_MS = 15_000

export interface NetworkPlaces {
  /** The path of the daemon's program. */
  bin: string
  /** The folder in which the daemon stores its data. */
  home: string
  /** Called instead of starting the daemon's program. */
  startDaemon?(): Promise<unknown>
  /** Called instead of starting "dispatch-central", the process to which the agents on remote PCs connect. */
  centralSpawn?(): ChildProcess
}

/** The team network's daemon on this PC. It keeps running when the application ends. */
export class NetworkDaemon {
  private readonly stopping = new AbortController()
  /** Null where the daemon is not installed. */
  private readonly socket: string | null

  constructor(private readonly places: NetworkPlaces) {
    this.socket = existsSync(places.bin) ? socketPath(places.home) : null
  }

  /** Aborts when the engine stops, which ends all waiting calls. */
  get stopSignal(): AbortSignal {
    return this.stopping.signal
  }

  get home(): string {
    return this.places.home
  }

  get installed(): boolean {
    return this.socket !== null
  }

  /** One call with a time limit, over its own connection. */
  async ask(op: string, fields?: object, signal = this.stopSignal): Promise<unknown> {
    const link = this.link()
    if (!link) throw new Error('pelmoria-network is not installed')
    try {
      return await link.timedCall(op, fields, signal)
    } finally {
      link.close()
    }
  }

  async directory(signal?: AbortSignal): Promise<TeamDirectory> {
    return parseTeamDirectory(await this.ask('who', { all: true }, signal))
  }

  readonly link = (): NetworkLink | null =>
    this.socket === null ? null : new NetworkLink(this.socket, this.places.home)

  /** Starts the daemon by running "who": every command of the program starts it. */
  readonly start = (): Promise<unknown> =>
    this.places.startDaemon?.() ??
    runProcess(this.places.bin, ['who'], {
      // The daemon inherits the program's outputs. With a pipe, this call would not end before the daemon does.
      stdio: 'ignore',
      timeout: START_MS,
      alone: true,
      signal: this.stopSignal,
      env: this.env(),
    })

  readonly spawnCentral = (): ChildProcess =>
    this.places.centralSpawn?.() ??
    spawnProcess(this.places.bin, ['dispatch-central'], {
      stdio: ['pipe', 'pipe', 'ignore'],
      env: this.env(),
    })

  stop(): void {
    this.stopping.abort()
  }

  private env(): NodeJS.ProcessEnv {
    return { ...process.env, PELMORIA_NETWORK_HOME: this.places.home }
  }
}

export const NETWORK_SERVER = 'pelmoria-network'

/**
 * The pelmoria-network program as a tool server for agents. The application, not this server, delivers the messages.
 */
export const networkMcpServers = (
  bin: string,
  home: string,
): { [NETWORK_SERVER]: CommandServer } | undefined => {
  if (!existsSync(bin)) return undefined
  const env = { PELMORIA_NETWORK_HOST_DELIVERY: '1', PELMORIA_NETWORK_HOME: home }
  return { [NETWORK_SERVER]: { type: 'stdio', command: bin, args: ['mcp'], env } }
}

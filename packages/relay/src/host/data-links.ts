import { randomUUID } from 'node:crypto'
import { errorMessage } from '../error-message'
import { KeptAnswers } from '../session'
import { type ConnOpenMessage, HOST_CLOSE_REASON } from '../wire'
import type { ControlClient, RelayIdentity } from './control-client'
import { DataLink, type LinkDevice, type LinkReceiver } from './data-link'
import type { DeviceRegistry, PairedDevice } from './device-registry'
import type { HostKeys } from './host-keys'
import { pairingCall } from './pairing-call'

/**
 * Limits connections that are not authenticated yet: each costs a socket, and a relay can announce any number of them.
 */
const MAX_UNAUTHENTICATED_LINKS = 32

/** What a device session gets from its connection. */
interface SessionLink {
  device: LinkDevice
  answers: KeptAnswers
  send(text: string): void
  stillPaired(): boolean
  onRevoked(): void
}

export interface DataLinksDeps {
  /** Null or undefined while signed out. */
  identity(): RelayIdentity | null | undefined
  keys: HostKeys
  registry: DeviceRegistry
  deviceSession(link: SessionLink): LinkReceiver
  onDevicesChanged(): void
  log?: ((line: string) => void) | undefined
}

/**
 * The host's open device connections, and the check who may connect. They stay open when the control connection that
 * announced them closes.
 */
export class DataLinks {
  readonly #deps: DataLinksDeps
  readonly #control: () => ControlClient | undefined
  readonly #links = new Set<DataLink>()
  /**
   * Identifies this start of the application. While it stays the same, a device can repeat a request safely, since
   * `#answers` still has the first reply.
   */
  readonly #run = randomUUID()
  readonly #answers = new Map<string, KeptAnswers>()

  constructor(deps: DataLinksDeps, control: () => ControlClient | undefined) {
    this.#deps = deps
    this.#control = control
  }

  openLink(connection: ConnOpenMessage, cellOrigin: string, generation: number): void {
    const unknown = [...this.#links].filter(({ device }) => !device)
    if (unknown.length >= MAX_UNAUTHENTICATED_LINKS) return
    try {
      const link = new DataLink(connection, {
        cellOrigin,
        generation,
        run: this.#run,
        keys: this.#deps.keys,
        authenticate: (token, relayDeviceId) => this.#authenticate(token, relayDeviceId),
        onReady: (link, device) => this.#serve(link, device),
        onClosed: (link) => {
          this.#links.delete(link)
          if (link.device) this.#deps.onDevicesChanged()
        },
      })
      this.#links.add(link)
    } catch (error) {
      // Thrown, for example, for a connection id that cannot be part of a URL.
      this.#deps.log?.(`data link failed: ${errorMessage(error)}`)
    }
  }

  connectedDeviceIds(): Set<string> {
    return new Set([...this.#links].flatMap(({ device }) => device?.id ?? []))
  }

  closeRevoked(deviceId: string): void {
    this.#answers.delete(deviceId)
    for (const link of this.#links) if (link.relayDeviceId === deviceId) link.close(HOST_CLOSE_REASON.revoked)
  }

  closeAll(): void {
    for (const link of this.#links) link.close(HOST_CLOSE_REASON.stopped)
  }

  #belongsToUser(device: PairedDevice | undefined): device is PairedDevice {
    const userId = this.#deps.identity()?.userId
    return userId !== undefined && device?.ownerUserId === userId
  }

  #authenticate(token: string, relayDeviceId: string): LinkDevice | undefined {
    const { registry, log } = this.#deps
    const device = registry.validate(token)
    if (!this.#belongsToUser(device) || device.id !== relayDeviceId) return undefined
    try {
      registry.touch(device.id)
    } catch (error) {
      log?.(`device visit not saved: ${errorMessage(error)}`)
    }
    return { id: device.id, label: device.label }
  }

  #serve(link: DataLink, device: LinkDevice): LinkReceiver {
    this.#deps.onDevicesChanged()
    const answers = this.#answers.get(device.id) ?? new KeptAnswers()
    this.#answers.set(device.id, answers)
    const session = this.#deps.deviceSession({
      device,
      answers,
      send: (text) => link.send(text),
      stillPaired: () => this.#belongsToUser(this.#deps.registry.get(device.id)),
      onRevoked: () => link.close(HOST_CLOSE_REASON.revoked),
    })
    return {
      receive: (text) => (pairingCall(link, text, this.#control()) ? undefined : session.receive(text)),
      close: () => session.close(),
    }
  }
}

import type { RelayState } from '@pelmoria/contract'
import { DialAttempts } from '../dial-attempts'
import { errorMessage } from '../error-message'
import type { Assignment } from '../wire'
import { ControlClient } from './control-client'
import { DataLinks, type DataLinksDeps } from './data-links'
import { requestAssignment } from './relay-http'
import { keepTokenFresh, type TokenRefreshDeps } from './token-refresh'

const BACKOFF = [1000, 2000, 5000, 10_000, 30_000]

export const backoffDelay = (attempt: number): number =>
  (BACKOFF[Math.min(attempt, BACKOFF.length - 1)] as number) * (0.8 + 0.4 * Math.random())

/**
 * Why this PC must be connected to the relay. "devices": remote access is on and a device is paired. "pairing":
 * answering a pairing request needs an invite from the relay.
 */
type RelayDemand = 'devices' | 'pairing'

interface OnlineRelay extends Assignment {
  control: ControlClient
}

export interface RelayHostDeps extends DataLinksDeps, TokenRefreshDeps {
  relayOrigin: string
  appVersion: string
  onState(state: RelayState): void
  fetch?: typeof fetch | undefined
  retryDelayMs?: (attempt: number) => number
}

/** Keeps this PC connected to the relay as long as at least one demand is set. */
export class RelayHost {
  readonly #deps: RelayHostDeps
  readonly #links: DataLinks
  readonly #demand = new Set<RelayDemand>()
  readonly #onlineWaiters = new Set<(online: OnlineRelay | undefined) => void>()
  #state: RelayState = 'off'
  #current: OnlineRelay | undefined
  #generation = 0
  #running = false
  #stopped = false
  #wake: (() => void) | undefined
  #cancelRefresh: (() => void) | undefined

  constructor(deps: RelayHostDeps) {
    this.#deps = deps
    this.#links = new DataLinks(deps, () => this.#current?.control)
  }

  get state(): RelayState {
    return this.#state
  }

  connectedDeviceIds(): Set<string> {
    return this.#links.connectedDeviceIds()
  }

  setDemand(reason: RelayDemand, on: boolean): void {
    if (on) this.#demand.add(reason)
    else this.#demand.delete(reason)
    if (!this.#demand.has('devices')) this.#links.closeAll()
    if (this.#demand.size === 0) this.#dropControl('idle')
    else if (!this.#running) void this.#loop()
    this.#wake?.()
  }

  /** Sets the demand "pairing", which the caller must remove again, and waits for a control connection. */
  async online(timeoutMs = 30_000): Promise<OnlineRelay> {
    this.setDemand('pairing', true)
    if (this.#current?.control.isLive) return this.#current
    return new Promise((resolve, reject) => {
      const waiter = (online: OnlineRelay | undefined) => {
        clearTimeout(timer)
        this.#onlineWaiters.delete(waiter)
        if (online) resolve(online)
        else reject(new Error('relay_offline'))
      }
      const timer = setTimeout(() => waiter(undefined), timeoutMs)
      this.#onlineWaiters.add(waiter)
    })
  }

  async revoke(deviceId: string): Promise<void> {
    this.#deps.registry.revoke(deviceId)
    this.#links.closeRevoked(deviceId)
    this.#deps.onDevicesChanged()
    await this.#flushRevokes()
  }

  stop(): void {
    this.#stopped = true
    this.#demand.clear()
    this.#dropControl('signed-out')
    this.#links.closeAll()
    // Reject the callers that still wait. They must not get the connection of the next person who signs in.
    for (const waiter of this.#onlineWaiters) waiter(undefined)
    this.#wake?.()
  }

  #isWanted(): boolean {
    return this.#demand.size > 0 && !this.#stopped
  }

  async #loop(): Promise<void> {
    this.#running = true
    this.#stopped = false
    const attempts = new DialAttempts(this.#deps.now)
    while (this.#isWanted()) {
      this.#setState('connecting')
      try {
        await this.#connectOnce()
        attempts.onConnected()
        while (this.#current?.control.isLive) await this.#sleep()
      } catch (error) {
        if (this.#isWanted()) this.#deps.log?.(`relay connect failed: ${errorMessage(error)}`)
      }
      // Drop the connection before the pause, or its close event would end the pause early.
      this.#dropControl('idle')
      attempts.onEnded()
      if (!this.#isWanted()) break
      this.#setState('error')
      await this.#sleep((this.#deps.retryDelayMs ?? backoffDelay)(attempts.next()))
    }
    this.#links.closeAll()
    this.#setState('off')
    this.#running = false
    // A stop clears all demands, so any demand that exists now was set later.
    if (this.#demand.size > 0) void this.#loop()
  }

  async #connectOnce(): Promise<void> {
    const deps = this.#deps
    const identity = deps.identity()
    if (!identity) throw new Error('signed_out')
    const token = await deps.relayToken()
    if (!this.#isWanted()) return
    const assignment = await requestAssignment(token.relayToken, deps)
    if (!this.#isWanted()) return

    const control = new ControlClient({
      ...assignment,
      relayJwt: token.relayToken,
      identity,
      keys: deps.keys,
      appVersion: deps.appVersion,
      now: deps.now,
      onConnOpen: (connection) => {
        if (this.#demand.has('devices'))
          this.#links.openLink(connection, assignment.cellUrl, this.#generation)
      },
      onClose: () => {
        if (this.#current?.control === control) this.#wake?.()
      },
    })
    const online = { ...assignment, control }
    this.#current = online
    this.#generation = (await control.connect()).generation
    if (this.#current !== online) return

    this.#cancelRefresh = keepTokenFresh(deps, token, (relayJwt) => control.refreshAuthorization(relayJwt))
    this.#setState('online')
    for (const waiter of this.#onlineWaiters) waiter(online)
    void this.#flushRevokes()
  }

  #dropControl(reason: string): void {
    this.#cancelRefresh?.()
    this.#current?.control.close(reason)
    this.#current = undefined
  }

  async #flushRevokes(): Promise<void> {
    const { registry, log } = this.#deps
    const control = this.#current?.control
    if (!control?.isLive) return
    for (const id of registry.revokeOutbox) {
      try {
        await control.revokeDevice(id).catch((error) => {
          // A device that the relay does not know needs no revoke.
          if (!/unknown|not.found/i.test(errorMessage(error))) throw error
        })
        registry.revokeDelivered(id)
      } catch (error) {
        log?.(`relay revoke failed: ${errorMessage(error)}`)
      }
    }
  }

  /** Waits until woken, or at most `ms`. */
  #sleep(ms?: number): Promise<void> {
    return new Promise((resolve) => {
      const timer = ms === undefined ? undefined : setTimeout(resolve, ms)
      this.#wake = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }

  #setState(state: RelayState): void {
    if (state === this.#state) return
    this.#state = state
    this.#deps.onState(state)
  }
}

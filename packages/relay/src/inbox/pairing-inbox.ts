import { type Fields, fields, type PairingRequest, records, text, texts } from '@pelmoria/contract'
import type { CloudCall } from '../client'
import { confirmCode, sealOffer } from '../crypto'
import { sanitizeLabel } from '../device-label'
import { errorMessage } from '../error-message'
import type { DeviceRegistry, HostKeys, RelayHost } from '../host'

const POLL_MS = 4000
const REVOKED_CHECK_MS = 15_000

interface PairingInboxDeps {
  rpc: CloudCall
  pcId(): string | null
  userId(): string | null
  /** Whether remote access is on and the person is signed in. */
  enabled(): boolean
  keys: HostKeys
  registry: DeviceRegistry
  relay: Pick<RelayHost, 'online' | 'setDemand'>
  relayOrigin: string
  ask(request: PairingRequest): Promise<boolean>
  /** Called when a device was added to the registry, or removed again because pairing failed. */
  onPaired(): void
  revokeDevice(id: string): Promise<void>
  log(line: string): void
  now?(): number
}

/** A device's pairing request, as the cloud lists it. */
interface ListedRequest {
  id: string
  label: string
  clientPublicKeyB64: string
  /** NaN when the time is invalid. */
  expiresAt: number
  knownDeviceId: string | undefined
}

const readRequest = (entry: Fields): ListedRequest => ({
  id: text(entry.id) ?? '',
  label: text(entry.label) ?? '',
  clientPublicKeyB64: text(entry.clientPublicKeyB64) ?? '',
  expiresAt: Date.parse(text(entry.expiresAt) ?? ''),
  knownDeviceId: text(entry.knownDeviceId),
})

/** The account that a poll belongs to. Results that arrive after `isCurrent` turned false are dropped. */
interface Poll {
  pc: string
  userId: string
  isCurrent(): boolean
}

/** Polls the cloud for devices that want to pair with this PC, and answers them with an encrypted invite. */
export class PairingInbox {
  readonly #handled = new Set<string>()
  #asking = false
  /** The number of pairing requests being answered, for which the relay must stay connected. */
  #busy = 0
  #revokedCheckedAt = -Infinity
  #timer: NodeJS.Timeout | undefined
  /** Incremented by every stop. */
  #run = 0

  constructor(private readonly deps: PairingInboxDeps) {}

  start(intervalMs = POLL_MS): void {
    this.stop()
    const run = this.#run
    const poll = async () => {
      await this.tick()
      if (run === this.#run) this.#timer = setTimeout(poll, intervalMs).unref()
    }
    void poll()
  }

  stop(): void {
    this.#run++
    clearTimeout(this.#timer)
  }

  /** Polls once. */
  async tick(): Promise<void> {
    const { deps } = this
    const [pc, userId, run] = [deps.pcId(), deps.userId(), this.#run]
    if (!pc || !userId || !deps.enabled()) return
    const isCurrent = () => run === this.#run && deps.userId() === userId && deps.enabled()
    await this.#poll({ pc, userId, isCurrent }).catch(this.#logAs('pairing poll failed'))
  }

  async #poll(poll: Poll): Promise<void> {
    const listed = records(fields(await this.deps.rpc('pairing_poll', { pc: poll.pc })).requests).map(
      readRequest,
    )
    if (!poll.isCurrent()) return
    for (const id of this.#handled) if (!listed.some((request) => request.id === id)) this.#handled.delete(id)
    const open = listed.filter(({ id, expiresAt }) => !this.#handled.has(id) && expiresAt > this.#now())
    const revoked = await this.#syncRevoked(
      poll,
      open.some(({ knownDeviceId }) => knownDeviceId),
    )

    for (const request of open) {
      if (!poll.isCurrent()) return
      const { id, knownDeviceId } = request
      // Leave the request for a later poll while the registry is unreadable, since a refusal makes the device delete
      // its pairing.
      if (knownDeviceId && revoked && this.deps.registry.readable) {
        this.#handled.add(id)
        await this.#reinvite(request, knownDeviceId, revoked.includes(knownDeviceId))
      } else if (!knownDeviceId && !this.#asking) {
        this.#handled.add(id)
        this.#asking = true
        void this.#consent(request, poll)
          .catch(this.#logAs('pairing failed'))
          .finally(() => {
            this.#asking = false
          })
      }
    }
  }

  /** Removes devices that were unpaired elsewhere and returns their ids; null when no check was due, or it failed. */
  async #syncRevoked({ pc, userId, isCurrent }: Poll, needed: boolean): Promise<string[] | null> {
    const { rpc, registry, revokeDevice, log } = this.deps
    const due = registry.list(userId).length > 0 && this.#now() - this.#revokedCheckedAt >= REVOKED_CHECK_MS
    if (!needed && !due) return null
    const revoked = await rpc('pairing_revoked', { pc }).then(
      (answer) => texts(fields(answer).deviceIds),
      this.#logAs('revoked check failed'),
    )
    if (!revoked || !isCurrent()) return null

    this.#revokedCheckedAt = this.#now()
    for (const { id } of registry.list(userId).filter((device) => revoked.includes(device.id))) {
      log(`device unpaired on the server: ${id}`)
      await revokeDevice(id).catch(this.#logAs('revoke failed'))
    }
    return revoked
  }

  async #consent(request: ListedRequest, { userId, isCurrent }: Poll): Promise<void> {
    const { ask, registry, onPaired, enabled } = this.deps
    const { id, expiresAt } = request
    const label = sanitizeLabel(request.label)
    const code = await confirmCode(id, request.clientPublicKeyB64)
    const allowed = isCurrent() && (await ask({ id, label, code, expiresAt }).catch(() => false))
    if (!allowed || !enabled() || this.deps.userId() !== userId) return this.#refuse(request)

    // `async`, so that an exception, for example for a full disk, becomes a rejection.
    const add = async () => registry.add(label, userId)
    const { device, token } = await add().catch(this.#failAs('invite_failed', request))
    onPaired()
    try {
      await this.#answerWithInvite(request, device.id, token)
    } catch (error) {
      registry.revoke(device.id, false)
      onPaired()
      throw error
    }
  }

  /**
   * Invites a paired device again without asking the person, since the invite is useless without its device token.
   * `unpaired`: the device was removed elsewhere.
   */
  async #reinvite(request: ListedRequest, deviceId: string, unpaired: boolean): Promise<void> {
    const { registry, userId } = this.deps
    if (unpaired || !registry.list(userId()).some(({ id }) => id === deviceId)) return this.#refuse(request)
    await this.#answerWithInvite(request, deviceId).catch(this.#logAs('re-invite failed'))
  }

  async #refuse({ id }: ListedRequest): Promise<void> {
    // on failure the request simply expires
    await this.deps.rpc('pairing_answer', { request: id, approve: false }).catch(() => {})
  }

  async #answerWithInvite(
    request: ListedRequest,
    relayDeviceId: string,
    deviceToken?: string,
  ): Promise<void> {
    const { rpc, relay, relayOrigin, keys } = this.deps
    const { relayHostId } = keys
    this.#busy++
    try {
      const { control, cellUrl, assignmentEpoch } = await relay
        .online()
        .catch(this.#failAs('relay_offline', request))
      const invite = await control.createInvite(relayDeviceId).catch(this.#failAs('invite_failed', request))
      const { sealedOfferB64, nonceB64 } = sealOffer(
        {
          v: 1,
          relayHostId,
          hostPublicKeyB64: keys.publicKeyB64,
          relayDeviceId,
          deviceToken,
          relay: {
            v: 1,
            directorUrl: relayOrigin,
            cellUrl,
            assignmentEpoch,
            relayHostId,
            inviteToken: invite.inviteToken,
            inviteExpiresAt: invite.expiresAt,
            e2eeFraming: 2,
          },
        },
        request.clientPublicKeyB64,
        keys.secretKey,
      )
      await rpc('pairing_answer', {
        request: request.id,
        approve: true,
        device_id: relayDeviceId,
        sealed_offer: sealedOfferB64,
        nonce: nonceB64,
      })
    } finally {
      if (--this.#busy === 0) relay.setDemand('pairing', false)
    }
  }

  /** Reports the failure to the device that asked, then rethrows it. */
  #failAs(reason: 'relay_offline' | 'invite_failed', { id }: ListedRequest) {
    return async (cause: unknown): Promise<never> => {
      this.#logAs(`pairing ${reason}`)(cause)
      await this.deps.rpc('pairing_fail', { request: id, reason }).catch(this.#logAs('pairing_fail failed'))
      throw cause
    }
  }

  #logAs(what: string) {
    return (error: unknown): undefined => void this.deps.log(`${what}: ${errorMessage(error)}`)
  }

  #now(): number {
    return this.deps.now?.() ?? Date.now()
  }
}

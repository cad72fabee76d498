/*
 * Holds pairing requests in memory and carries opaque values between the two sides. A device
 * creates a request and polls its status, while the PC polls for open requests and answers or
 * fails them. A request takes at most one outcome, and only while it is open. Revoked devices are
 * kept in a separate list for each PC to read. Nothing is removed from either list.
 */
import { randomUUID } from 'node:crypto'
import type { User } from './accounts'
import { type CloudState, databaseError, type Functions, pcOf } from './state'

interface Pairing {
  id: string
  userId: string
  pcId: string
  label: unknown
  clientPublicKeyB64: unknown
  knownDeviceId: unknown
  expiresAt: number
  /**
   * Missing until the PC answers or fails the request. Expiry is never stored here; it is worked
   * out from `expiresAt`.
   */
  outcome?: { state: 'denied' | 'failed' } | { state: 'sealed'; sealedOffer: unknown; nonce: unknown }
}

const isOpen = ({ outcome, expiresAt }: Pairing) => !outcome && expiresAt > Date.now()

/** Passes messages between a device that asks to pair and the PC that answers. Both belong to one account. */
export const pairingFunctions = (state: CloudState): Functions => {
  const pairings: Pairing[] = []
  const revoked: { pcId: string; deviceId: unknown }[] = []

  const openFor = (pcId: string) => pairings.filter((pairing) => pairing.pcId === pcId && isOpen(pairing))
  // A request of another account is treated like one that does not exist.
  const findPairing = (id: unknown, { userId }: User) =>
    pairings.find((pairing) => pairing.id === id && pairing.userId === userId)
  const setOutcome = (id: unknown, user: User, outcome: Pairing['outcome']) => {
    const pairing = findPairing(id, user)
    // Refuses unknown, expired and already answered requests with the same error, so a second
    // answer cannot replace the first.
    if (!pairing || !isOpen(pairing)) throw databaseError('request_not_open')
    pairing.outcome = outcome
  }

  return {
    pairing_request: ({ pc, client_public_key, label, known_device_id }, user) => {
      const row = pcOf(state, pc, user)
      if (!row.remote_enabled) throw databaseError('pc_not_enabled')
      // Counts just the open requests of this PC. With a limit of 3, a fourth is refused until one
      // of the three is answered or expires.
      if (openFor(row.id).length >= state.settings.maxOpenPairings) throw databaseError('rate_limited')
      const id = randomUUID()
      pairings.push({
        id,
        userId: user.userId,
        pcId: row.id,
        label,
        clientPublicKeyB64: client_public_key,
        knownDeviceId: known_device_id ?? undefined,
        expiresAt: Date.now() + state.settings.pairingLifeMs,
      })
      return { id }
    },
    pairing_poll: ({ pc }, user) => ({
      requests: openFor(pcOf(state, pc, user).id).map(
        ({ id, label, clientPublicKeyB64, knownDeviceId, expiresAt }) => ({
          id,
          label,
          clientPublicKeyB64,
          expiresAt: new Date(expiresAt + state.settings.clockShiftMs).toISOString(),
          knownDeviceId,
        }),
      ),
    }),
    // Anything but a literal true counts as a denial, and the offer and nonce are then dropped.
    pairing_answer: ({ request, approve, sealed_offer, nonce }, user) =>
      setOutcome(
        request,
        user,
        approve === true ? { state: 'sealed', sealedOffer: sealed_offer, nonce } : { state: 'denied' },
      ),
    pairing_fail: ({ request }, user) => setOutcome(request, user, { state: 'failed' }),
    pairing_status: ({ request }, user) => {
      const pairing = findPairing(request, user)
      if (!pairing) return { state: 'missing' }
      // A stored outcome wins over the clock: a request approved in time still reads as sealed
      // after its expiry, while an unanswered one turns from pending to expired.
      return pairing.outcome ?? { state: isOpen(pairing) ? 'pending' : 'expired' }
    },
    pairing_revoke: ({ pc, device_id }, user) =>
      void revoked.push({ pcId: pcOf(state, pc, user).id, deviceId: device_id }),
    pairing_revoked: ({ pc }, user) => {
      const { id } = pcOf(state, pc, user)
      return { deviceIds: revoked.filter(({ pcId }) => pcId === id).map(({ deviceId }) => deviceId) }
    },
  }
}

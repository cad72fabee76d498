/*
 * Registers a pairing request through a cloud function, then polls for the reply and turns it into
 * an outcome. Each request makes its own key pair: the public key travels with the request, while
 * the secret key stays in the closure until `outcomeOf` opens the sealed offer with it. The caller
 * gets the confirmation code before any polling starts and must call `wait` itself to learn the
 * outcome.
 */
import { setTimeout as timer } from 'node:timers/promises'
import { type Fields, fields, text } from '@pelmoria/contract'

import { toB64 } from '../bytes'
import { boxKeyPair, confirmCode, openSealedOffer, type PairingOffer } from '../crypto'

const POLL_MS = 2000
const DEADLINE_MS = 5 * 60_000

/** Calls a database function of the cloud. */
export type CloudCall = (name: string, args: Fields) => Promise<unknown>

export type PairingOutcome =
  | { kind: 'paired'; offer: PairingOffer }
  | { kind: 'failed'; reason: 'bad-seal' | 'host-failed' | 'error' }
  | { kind: 'denied' | 'expired' | 'missing' | 'cancelled' }

type PairingAttempt =
  | { kind: 'requested'; id: string; code: string; wait(signal?: AbortSignal): Promise<PairingOutcome> }
  | { kind: 'rate-limited' | 'not-enabled' | 'failed' }

/** Sends a pairing request to another PC through the cloud. With `knownDeviceId`, it only asks for a new invite. */
export const requestPairingWith = async (
  call: CloudCall,
  pc: { id: string; relayHostId: string; hostPublicKeyB64: string },
  label: string,
  relayOrigin: string,
  knownDeviceId: string | null,
  sleep: (ms: number) => Promise<unknown> = timer,
  now?: () => number,
): Promise<PairingAttempt> => {
  const { publicKey, secretKey } = boxKeyPair()
  const clientKey = toB64(publicKey)
  let id: string | undefined
  try {
    const request = { pc: pc.id, client_public_key: clientKey, label, known_device_id: knownDeviceId }
    id = text(fields(await call('pairing_request', request)).id)
  } catch (error) {
    const { message } = fields(error)
    if (message === 'rate_limited') return { kind: 'rate-limited' }
    if (message === 'pc_not_enabled') return { kind: 'not-enabled' }
  }
  // An error with an unrecognized message ends up here too, since `id` is then still unset.
  if (!id) return { kind: 'failed' }

  const outcomeOf = ({ state, sealedOffer, nonce }: Fields): PairingOutcome => {
    if (state === 'denied' || state === 'expired' || state === 'missing') return { kind: state }
    // An unknown state ends the wait with reason 'error' instead of being polled until the
    // deadline.
    if (state !== 'sealed') return { kind: 'failed', reason: state === 'failed' ? 'host-failed' : 'error' }
    const sealed = { sealedOfferB64: text(sealedOffer) ?? '', nonceB64: text(nonce) ?? '' }
    const offer = openSealedOffer(sealed, pc, secretKey, relayOrigin, now)
    return offer ? { kind: 'paired', offer } : { kind: 'failed', reason: 'bad-seal' }
  }

  const wait = async (signal?: AbortSignal): Promise<PairingOutcome> => {
    // The five minutes run from the call of `wait`, not from the request. At one poll per 2
    // seconds that is at most about 150 polls. The injected `now` has no effect here; it only
    // reaches the expiry check of the offer.
    const deadline = Date.now() + DEADLINE_MS
    while (Date.now() < deadline) {
      // An abort is noticed only here, once per round, so it does not interrupt a running call or
      // sleep.
      if (signal?.aborted) return { kind: 'cancelled' }
      // Ignore a failed request; the next poll tries again.
      const status = fields(await call('pairing_status', { request: id }).catch(() => null))
      // A reply without a state counts as pending.
      if (status.state && status.state !== 'pending') return outcomeOf(status)
      await sleep(POLL_MS)
    }
    return { kind: 'expired' }
  }

  // The code is derived from the public key as well as the id, so it is tied to the key that the
  // offer must be sealed for.
  return { kind: 'requested', id, code: await confirmCode(id, clientKey), wait }
}

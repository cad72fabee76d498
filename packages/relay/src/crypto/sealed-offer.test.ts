/*
 * Seals offers as a host and opens them as the requesting device, with a fixed clock and origin.
 * One test covers who sealed the box and whether it is damaged, the other the content of offers
 * that decrypt correctly.
 */
import { expect, test } from 'vitest'
import { toB64 } from '../bytes'
import { boxKeyPair } from './box'
import { openSealedOffer, type PairingOffer, sealOffer } from './sealed-offer'

const NOW = 1_800_000_000_000
const ORIGIN = 'https://relay.example'
const [host, device] = [boxKeyPair(), boxKeyPair()]
const row = { relayHostId: 'a'.repeat(16), hostPublicKeyB64: toB64(host.publicKey) }

/**
 * `top` and `relay` are spread last, so they override the valid defaults or add unknown keys.
 */
const offerWith = (top: object, relay: object): PairingOffer => ({
  v: 1,
  ...row,
  relayDeviceId: 'dev_1',
  relay: {
    v: 1,
    directorUrl: ORIGIN,
    cellUrl: ORIGIN,
    assignmentEpoch: 1,
    relayHostId: row.relayHostId,
    inviteToken: 't'.repeat(43),
    inviteExpiresAt: NOW + 630_000,
    e2eeFraming: 2,
    ...relay,
  },
  ...top,
})

/**
 * `damage` replaces parts of the sealed result, after encryption.
 */
const sealAndOpen = (offer: PairingOffer, sealer = host, damage = {}) =>
  openSealedOffer(
    { ...sealOffer(offer, toB64(device.publicKey), sealer.secretKey), ...damage },
    row,
    device.secretKey,
    ORIGIN,
    () => NOW,
  )

test('an offer opens only as the listed PC sealed it', () => {
  const offer = offerWith({ deviceToken: 'token' }, {})
  expect(sealAndOpen(offer)).toEqual(offer)
  expect(sealAndOpen(offer, boxKeyPair())).toBeUndefined()
  expect(sealAndOpen(offer, host, { nonceB64: '!' })).toBeUndefined()
})

// Each row breaks one rule of an otherwise valid offer. The default expiry, `NOW + 630_000`, is
// the last one accepted, so one more millisecond is refused; so is `NOW` itself, because the
// expiry must lie in the future.
test.each([
  [{ extra: 1 }, {}],
  [{}, { extra: 1 }],
  [{ v: 2 }, {}],
  [{ relayHostId: 'b'.repeat(16) }, {}],
  [{}, { relayHostId: 'b'.repeat(16) }],
  [{ hostPublicKeyB64: toB64(new Uint8Array(32)) }, {}],
  [{}, { cellUrl: 'https://other.example' }],
  [{}, { inviteToken: 't'.repeat(42) }],
  [{}, { inviteExpiresAt: NOW }],
  [{}, { inviteExpiresAt: NOW + 630_001 }],
])('refuses %j with the relay part %j', (top, relay) => {
  expect(sealAndOpen(offerWith(top, relay))).toBeUndefined()
})

/*
 * Plays the relay's part with tweetnacl: `challengeHost` encodes a transcript, boxes it with a
 * secret for the host's key and passes the result to `answerHostChallenge`. A `Change` alters one
 * or more stages on the way. An accepted challenge must yield the HMAC computed independently
 * here, and a refused one must name the exact reason.
 */
import { createHmac, randomBytes } from 'node:crypto'
import nacl from 'tweetnacl'
import { expect, test } from 'vitest'
import { concat, toB64, uint32, uint64, utf8 } from '../bytes'
import { answerHostChallenge, type HostChallenge } from './host-proof'
import { encodeFields } from './transcript'

const NOW = 1_800_000_000_000
const [host, relay] = [nacl.box.keyPair(), nacl.box.keyPair()]
const [nonce, secret] = [randomBytes(24), randomBytes(32)]
const names = {
  relayOrigin: 'https://relay.example',
  userId: 'u',
  profileId: 'p',
  organizationId: '',
  relayHostId: 'h',
}

/**
 * The changes apply in the order `fields`, `transcript`, `plain`, `message`. `message` replaces
 * values outside the box after it is sealed, so the transcript inside keeps the original ones.
 */
interface Change {
  issued?: number
  life?: number
  fields?: Record<string, Uint8Array>
  transcript?(bytes: Uint8Array): Uint8Array
  plain?(bytes: Uint8Array): Uint8Array
  message?: Partial<HostChallenge>
}

/**
 * `issued` is the offset from `NOW`, and `life` the time from issue to expiry; a negative `life`
 * expires before it was issued.
 */
const challengeHost = async ({ issued = 0, life = 10_000, ...change }: Change) => {
  const expiresAt = NOW + issued + life
  // These are exactly the 16 fields that the host expects. Changing a known name replaces its
  // value in place, while a new name is appended as a 17th field.
  const whole = encodeFields(
    Object.entries({
      ...Object.fromEntries(Object.entries(names).map(([name, text]) => [name, utf8(text)])),
      issuedAt: uint64(NOW + issued),
      expiresAt: uint64(expiresAt),
      protocol: utf8('zelk-relay-host-proof/v1'),
      version: Uint8Array.of(1),
      relayEphemeralPublicKey: relay.publicKey,
      challengeNonce: nonce,
      challengeId: utf8('c'),
      hostPublicKey: host.publicKey,
      assignmentEpoch: uint64(3),
      previousGeneration: new Uint8Array(),
      resumeRequested: Uint8Array.of(0),
      ...change.fields,
    }),
  )
  const transcript = change.transcript?.(whole) ?? whole
  // The plaintext is the domain with a zero byte, the transcript's length in 4 bytes, the
  // transcript, and the 32-byte secret at the end.
  const plain = concat(utf8('zelk-relay-host-challenge/v1\0'), uint32(transcript.length), transcript, secret)
  const answer = await answerHostChallenge(
    {
      challengeId: 'c',
      expiresAt,
      relayEphemeralPublicKeyB64: toB64(relay.publicKey),
      nonceB64: toB64(nonce),
      ciphertextB64: toB64(nacl.box(change.plain?.(plain) ?? plain, nonce, host.publicKey, relay.secretKey)),
      ...change.message,
    },
    {
      ...names,
      hostPublicKey: host.publicKey,
      hostSecretKey: host.secretKey,
      assignmentEpoch: 3,
      now: () => NOW,
    },
  )
  return { answer, transcript }
}

// Both outer values sit exactly on the 30-second clock tolerance: one is issued 30,000 ms ahead,
// and the other, issued 40,000 ms ago with a life of 10,000, expired 30,000 ms ago.
test.each([0, 30_000, -40_000])('a challenge issued %i ms from now is answered', async (issued) => {
  const { answer, transcript } = await challengeHost({ issued })
  const mac = createHmac('sha256', secret).update('zelk-relay-host-proof/v1\0ack\0').update(transcript)
  expect(answer).toEqual({ proofB64: mac.digest('base64') })
})

// Many rows go just past a limit: 30,001 ms ahead, a life of 10,001 ms, or 64 bytes of plaintext
// where 65 are the minimum. With several failures the names follow the order of the host's checks,
// so relayOrigin comes before userId although the row changes userId first. The outer expiry `NOW
// + 1` is plausible in itself and fails only because the transcript says otherwise.
test.each<[string, Change]>([
  ['encoding', { message: { nonceB64: toB64(randomBytes(23)) } }],
  ['encoding', { message: { ciphertextB64: 'ab-_' } }],
  ['challenge-box-open', { message: { nonceB64: toB64(randomBytes(24)) } }],
  ['challenge-box-open', { message: { relayEphemeralPublicKeyB64: toB64(new Uint8Array(32)) } }],
  ['plaintext-domain', { plain: (bytes) => bytes.subarray(0, 64) }],
  ['plaintext-length', { plain: (bytes) => bytes.subarray(0, -1) }],
  ['transcript-structure', { fields: { extra: utf8('') } }],
  ['transcript-structure', { transcript: (bytes) => concat(bytes, encodeFields([['userId', utf8('u')]])) }],
  ['transcript-structure', { transcript: (bytes) => concat(bytes, Uint8Array.of(0)) }],
  ['transcript:issuedAt', { issued: 30_001 }],
  ['transcript:issuedAt', { life: 10_001 }],
  ['transcript:not-expired', { issued: -40_001 }],
  ['transcript:issuedAt+not-expired', { issued: 60_000, life: -100_000 }],
  ['transcript:expiresAt', { message: { expiresAt: NOW + 1 } }],
  [
    'transcript:relayOrigin+userId',
    { fields: { userId: utf8('x'), relayOrigin: utf8('https://x.example') } },
  ],
  ['transcript:previousGeneration', { fields: { previousGeneration: uint64(0) } }],
])('refuses with "%s" (%#)', async (invalid, change) => {
  expect((await challengeHost(change)).answer).toEqual({ invalid })
})

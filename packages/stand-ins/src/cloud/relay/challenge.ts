/*
 * Builds a proof of key ownership for a relay host. A random secret is encrypted to the host's
 * public key together with a transcript of the session's details. The expected proof is an HMAC of
 * that same transcript under the secret, so a host must decrypt the message before it can compute
 * the answer.
 */
import { createHmac, randomBytes, randomUUID } from 'node:crypto'
import nacl from 'tweetnacl'
import { namedFields, uint32, uint64 } from '../../phone/bytes'
import type { Fields } from '../http'
import type { RelayGrant } from '../state'

const LIFE_MS = 10_000
const PROOF_DOMAIN = 'zelk-relay-host-proof/v1'

/** Creates a challenge that only the holder of the host's secret key can answer, and the expected proof. */
export const makeChallenge = (grant: RelayGrant, hello: Fields, relayOrigin: string, issuedAt: number) => {
  const ephemeral = nacl.box.keyPair()
  const nonce = randomBytes(24)
  const secret = randomBytes(32)
  const challengeId = randomUUID()
  const expiresAt = issuedAt + LIFE_MS
  // Must decode to 32 bytes, or `nacl.box` throws.
  const hostPublicKey = Buffer.from(grant.hostPublicKeyB64, 'base64')
  // Both the ciphertext and the proof use these exact bytes, so a changed field, order or encoding
  // here makes a host that builds its own transcript disagree.
  const transcript = namedFields({
    protocol: PROOF_DOMAIN,
    version: Buffer.of(1),
    relayOrigin,
    relayEphemeralPublicKey: ephemeral.publicKey,
    challengeNonce: nonce,
    challengeId,
    issuedAt: uint64(issuedAt),
    expiresAt: uint64(expiresAt),
    userId: grant.userId,
    profileId: grant.userId,
    organizationId: '',
    relayHostId: grant.relayHostId,
    hostPublicKey,
    assignmentEpoch: uint64(Number(hello.assignmentEpoch)),
    previousGeneration: typeof hello.previousGeneration === 'number' ? uint64(hello.previousGeneration) : '',
    resumeRequested: Buffer.of(hello.controlResumeSecret ? 1 : 0),
  })
  // The length before the transcript tells the reader where it ends and the secret begins.
  const plain = Buffer.concat([
    Buffer.from('zelk-relay-host-challenge/v1\0'),
    uint32(transcript.length),
    transcript,
    secret,
  ])

  // `message` is meant for the host and holds the secret only in encrypted form. `proofB64` is for
  // the comparison and must not be sent along.
  return {
    message: {
      type: 'host-challenge',
      v: 1,
      challengeId,
      relayEphemeralPublicKeyB64: Buffer.from(ephemeral.publicKey).toString('base64'),
      nonceB64: nonce.toString('base64'),
      ciphertextB64: Buffer.from(nacl.box(plain, nonce, hostPublicKey, ephemeral.secretKey)).toString(
        'base64',
      ),
      expiresAt,
    },
    proofB64: createHmac('sha256', secret)
      .update(`${PROOF_DOMAIN}\0ack\0`)
      .update(transcript)
      .digest('base64'),
  }
}

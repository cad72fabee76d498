// Proves to the relay that the host has its secret key, and that both agree on the host's identity.
import { createHmac } from 'node:crypto'
import { concat, decodeCanonicalB64, equalBytes, fromB64, isCanonicalB64, uint64, utf8 } from '../bytes'
import type { HostChallengeMessage } from '../wire'
import { KEY_LENGTH, NONCE_LENGTH, pcSeal } from './box'
import { parseFields, readU64, readWithLength } from './transcript'

/**
 * The two domains differ in purpose: this one marks the decrypted plaintext, the next one is both
 * the transcript's `protocol` field and the prefix of the MAC input.
 */
const HOST_CHALLENGE_PLAINTEXT_DOMAIN = 'zelk-relay-host-challenge/v1'
const HOST_PROOF_TRANSCRIPT_DOMAIN = 'zelk-relay-host-proof/v1'
const SECRET_LENGTH = 32
/**
 * The 14 values in `expected` plus `issuedAt` and `expiresAt`. A new transcript field needs a
 * change both here and in `failedChecks`, or the challenge is refused.
 */
const FIELD_COUNT = 16
const CLOCK_SKEW_MS = 30_000
const MAX_WINDOW_MS = 10_000

export type HostChallenge = Omit<HostChallengeMessage, 'type'>

/**
 * The host's own view of its identity, against which the relay's transcript is compared.
 */
interface HostProofContext {
  relayOrigin: string
  userId: string
  profileId: string
  organizationId: string
  relayHostId: string
  hostPublicKey: Uint8Array
  hostSecretKey: Uint8Array
  assignmentEpoch: number
  now?: (() => number) | undefined
}

/**
 * The stages run from the outside in, and `invalid` names the first that fails; only the
 * transcript stage lists several failures at once. The MAC key comes out of the decrypted box, so
 * a valid answer shows that the host could open it.
 */
export const answerHostChallenge = async (
  challenge: HostChallenge,
  context: HostProofContext,
): Promise<{ proofB64: string } | { invalid: string }> => {
  const { relayEphemeralPublicKeyB64, nonceB64, ciphertextB64 } = challenge
  const nonce = decodeCanonicalB64(nonceB64, NONCE_LENGTH)
  // The key is checked here although `open` would reject it too, because there a key of wrong
  // length would be reported as 'challenge-box-open'.
  if (!decodeCanonicalB64(relayEphemeralPublicKeyB64, KEY_LENGTH) || !nonce || !isCanonicalB64(ciphertextB64))
    return { invalid: 'encoding' }

  const plain = pcSeal(context.hostSecretKey).open(fromB64(ciphertextB64), nonce, relayEphemeralPublicKeyB64)
  if (!plain) return { invalid: 'challenge-box-open' }

  const domain = utf8(`${HOST_CHALLENGE_PLAINTEXT_DOMAIN}\0`)
  // The minimum is 29 bytes of domain, 4 of length and 32 of secret, so 65 in all.
  if (
    plain.length < domain.length + 4 + SECRET_LENGTH ||
    !equalBytes(plain.subarray(0, domain.length), domain)
  )
    return { invalid: 'plaintext-domain' }

  const transcript = readWithLength(plain, domain.length)
  // Exactly the secret must remain after the transcript. A 400-byte transcript begins at 33 and
  // ends at 433, so the plaintext must have 465 bytes. An unreadable length gives undefined, which
  // fails the comparison as well.
  if (transcript?.end !== plain.length - SECRET_LENGTH) return { invalid: 'plaintext-length' }

  const fields = parseFields(transcript.value)
  if (fields?.size !== FIELD_COUNT) return { invalid: 'transcript-structure' }

  const failed = failedChecks(fields, challenge, context)
  if (failed.length > 0) return { invalid: `transcript:${failed.join('+')}` }
  // The MAC covers the transcript bytes as received, not a new encoding of the parsed fields.
  return { proofB64: await hostProofMac(plain.subarray(transcript.end), transcript.value) }
}

/**
 * The prefix with `ack` keeps this MAC distinct from one made with the same secret for another
 * purpose.
 */
const hostProofMac = async (secret: Uint8Array, transcript: Uint8Array): Promise<string> =>
  createHmac('sha256', secret)
    .update(concat(utf8(`${HOST_PROOF_TRANSCRIPT_DOMAIN}\0ack\0`), transcript))
    .digest('base64')

/**
 * Returns the names of the failed checks in the order of `checks`; an empty list means that the
 * transcript is accepted.
 */
const failedChecks = (
  fields: Map<string, Uint8Array>,
  challenge: HostChallenge,
  context: HostProofContext,
): string[] => {
  const now = (context.now ?? Date.now)()
  const { expiresAt } = challenge
  const issuedAt = readU64(fields.get('issuedAt'))
  const expected = {
    protocol: utf8(HOST_PROOF_TRANSCRIPT_DOMAIN),
    version: Uint8Array.of(1),
    relayOrigin: utf8(context.relayOrigin),
    relayEphemeralPublicKey: fromB64(challenge.relayEphemeralPublicKeyB64),
    challengeNonce: fromB64(challenge.nonceB64),
    challengeId: utf8(challenge.challengeId),
    userId: utf8(context.userId),
    profileId: utf8(context.profileId),
    organizationId: utf8(context.organizationId),
    relayHostId: utf8(context.relayHostId),
    hostPublicKey: context.hostPublicKey,
    assignmentEpoch: uint64(context.assignmentEpoch),
    // The relay must not claim a resumption: this host never resumes an earlier control connection.
    previousGeneration: new Uint8Array(),
    resumeRequested: Uint8Array.of(0),
  }
  // The clock tolerance applies in both directions. With `now` at 100,000, `issuedAt` may be at
  // most 130,000 and `expiresAt` must be at least 70,000. The lifetime itself gets no tolerance:
  // 10,000 ms pass, 10,001 fail. An unreadable `issuedAt` fails before any arithmetic.
  const checks = [
    [
      'issuedAt',
      issuedAt !== undefined &&
        issuedAt - CLOCK_SKEW_MS <= now &&
        issuedAt <= expiresAt &&
        expiresAt - issuedAt <= MAX_WINDOW_MS,
    ],
    ['not-expired', now - CLOCK_SKEW_MS <= expiresAt],
    ['expiresAt', readU64(fields.get('expiresAt')) === expiresAt],
    ...Object.entries(expected).map(([name, value]) => [name, equalBytes(fields.get(name), value)] as const),
  ] as const
  return checks.filter(([, passed]) => !passed).map(([name]) => name)
}

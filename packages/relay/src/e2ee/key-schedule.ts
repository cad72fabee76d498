import { hkdfSync } from 'node:crypto'
import { concat, sha256, utf8 } from '../bytes'
import { boxSharedKey, undefinedOnError } from '../crypto/box'
import { type E2EEHandshake, encodeMobileE2EEV2Transcript } from './handshake'

const SALT_LABEL = utf8('zelk-mobile-e2ee/v2/salt\0')
const INFO_LABEL = utf8('zelk-mobile-e2ee/v2/session\0')

export interface E2EEKeySchedule {
  mobileToDesktopKey: Uint8Array
  desktopToMobileKey: Uint8Array
  sessionId: Uint8Array
  transcriptHash: Uint8Array
}

const require32Bytes = (name: string, { length }: Uint8Array): void => {
  if (length !== 32) throw new Error(`Invalid ${name}: expected 32 bytes, got ${length}`)
}

const deriveKeySchedule = async ({
  sharedSecret,
  transcript,
  clientNonce,
  desktopNonce,
}: Record<
  'sharedSecret' | 'transcript' | 'clientNonce' | 'desktopNonce',
  Uint8Array
>): Promise<E2EEKeySchedule> => {
  require32Bytes('shared secret', sharedSecret)
  require32Bytes('client nonce', clientNonce)
  require32Bytes('desktop nonce', desktopNonce)
  const transcriptHash = await sha256(transcript)
  const salt = await sha256(concat(SALT_LABEL, clientNonce, desktopNonce))
  const keys = new Uint8Array(hkdfSync('sha256', sharedSecret, salt, concat(INFO_LABEL, transcriptHash), 96))
  return {
    mobileToDesktopKey: keys.slice(0, 32),
    desktopToMobileKey: keys.slice(32, 64),
    sessionId: keys.slice(64),
    transcriptHash,
  }
}

/**
 * Derives the keys of a validated handshake. Undefined for a peer key of low order, since anyone could compute its
 * shared secret.
 */
export const agreeOnKeys = async (
  handshake: E2EEHandshake,
  peerPublicKey: Uint8Array,
  secretKey: Uint8Array,
): Promise<E2EEKeySchedule | undefined> => {
  const sharedSecret = undefinedOnError(() => boxSharedKey(peerPublicKey, secretKey))
  return (
    sharedSecret &&
    deriveKeySchedule({ ...handshake, sharedSecret, transcript: encodeMobileE2EEV2Transcript(handshake) })
  )
}

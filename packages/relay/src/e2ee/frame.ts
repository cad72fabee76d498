import { concat, equalBytes, uint64 } from '../bytes'
import { KEY_LENGTH, NONCE_LENGTH, openSecretBox, sealSecretBox, TAG_LENGTH } from '../crypto/box'

const FRAME_VERSION = 2
const SESSION_ID_LENGTH = 32
const HEADER_LENGTH = SESSION_ID_LENGTH + 1 + 1 + 8
const MAX_COUNTER = 2n ** 64n - 1n

export type Direction = 'mobile-to-desktop' | 'desktop-to-mobile'
export type PayloadKind = 'text' | 'binary'

/** The nonce, then the secret box of header and payload. */
export type E2EEFrame = Uint8Array

interface Stream {
  key: Uint8Array
  sessionId: Uint8Array
  direction: Direction
  payloadKind: PayloadKind
}

const directionByte = (direction: Direction) => (direction === 'mobile-to-desktop' ? 0 : 1)
const payloadKindByte = (kind: PayloadKind) => (kind === 'text' ? 0 : 1)

const encodeNonce = ({ sessionId, direction, payloadKind }: Stream, counter: bigint) =>
  concat(
    sessionId.subarray(0, 12),
    Uint8Array.of(FRAME_VERSION, directionByte(direction), payloadKindByte(payloadKind), 0),
    uint64(counter),
  )

const encodeHeader = ({ sessionId, direction, payloadKind }: Stream, counter: bigint) =>
  concat(sessionId, Uint8Array.of(directionByte(direction), payloadKindByte(payloadKind)), uint64(counter))

const validateFrameInputs = (key: Uint8Array, sessionId: Uint8Array, counter: bigint): void => {
  if (key.length !== KEY_LENGTH) throw new Error(`Invalid E2EE v2 key length: ${key.length}`)
  if (sessionId.length !== SESSION_ID_LENGTH)
    throw new Error(`Invalid E2EE v2 session ID length: ${sessionId.length}`)
  if (counter < 0n || counter > MAX_COUNTER) throw new Error(`Invalid E2EE v2 counter: ${counter}`)
}

export const sealMobileE2EEV2Frame = ({
  payload,
  counter,
  ...stream
}: Stream & { payload: Uint8Array; counter: bigint }): E2EEFrame => {
  validateFrameInputs(stream.key, stream.sessionId, counter)
  const nonce = encodeNonce(stream, counter)
  return concat(nonce, sealSecretBox(concat(encodeHeader(stream, counter), payload), nonce, stream.key))
}

export const openMobileE2EEV2Frame = ({
  frame,
  expectedCounter,
  ...stream
}: Stream & { frame: E2EEFrame; expectedCounter: bigint }): Uint8Array | undefined => {
  validateFrameInputs(stream.key, stream.sessionId, expectedCounter)
  if (frame.length < NONCE_LENGTH + TAG_LENGTH + HEADER_LENGTH) return undefined
  const nonce = encodeNonce(stream, expectedCounter)
  if (!equalBytes(frame.subarray(0, NONCE_LENGTH), nonce)) return undefined
  const plain = openSecretBox(frame.subarray(NONCE_LENGTH), nonce, stream.key)
  if (!equalBytes(plain?.subarray(0, HEADER_LENGTH), encodeHeader(stream, expectedCounter))) return undefined
  return plain?.subarray(HEADER_LENGTH)
}

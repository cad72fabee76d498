import { concat, equalBytes, uint64 } from '../bytes'
import { KEY_LENGTH, NONCE_LENGTH, openSecretBox, sealSecretBox, TAG_LENGTH } from '../crypto/box'
import { openLongBox, sealLongBox } from '../crypto/long-box'

const FRAME_VERSION = 2
const SESSION_ID_LENGTH = 32
const HEADER_LENGTH = SESSION_ID_LENGTH + 1 + 1 + 8
const MAX_COUNTER = 2n ** 64n - 1n

export type Direction = 'mobile-to-desktop' | 'desktop-to-mobile'
export type PayloadKind = 'text' | 'binary'

/** The nonce, followed by the encrypted header and payload. */
export type E2EEFrame = Uint8Array

interface Stream {
  key: Uint8Array
  sessionId: Uint8Array
  direction: Direction
  payloadKind: PayloadKind
}

/** How many characters a sealed text has when it is sent, in base64. */
export const sealedLength = (text: string): number =>
  4 * Math.ceil((NONCE_LENGTH + TAG_LENGTH + HEADER_LENGTH + Buffer.byteLength(text)) / 3)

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

interface Payload extends Stream {
  payload: Uint8Array
  counter: bigint
}

interface Frame extends Stream {
  frame: E2EEFrame
  expectedCounter: bigint
}

const sealInput = ({ payload, counter, ...stream }: Payload) => {
  validateFrameInputs(stream.key, stream.sessionId, counter)
  return { nonce: encodeNonce(stream, counter), plain: concat(encodeHeader(stream, counter), payload) }
}

/** The frame's encrypted part; undefined when its length or nonce is wrong. */
const boxOf = ({ frame, expectedCounter, ...stream }: Frame) => {
  validateFrameInputs(stream.key, stream.sessionId, expectedCounter)
  if (frame.length < NONCE_LENGTH + TAG_LENGTH + HEADER_LENGTH) return undefined
  const nonce = encodeNonce(stream, expectedCounter)
  if (!equalBytes(frame.subarray(0, NONCE_LENGTH), nonce)) return undefined
  return { nonce, box: frame.subarray(NONCE_LENGTH) }
}

/**
 * The payload of a decrypted frame. Undefined unless its header has the expected session, direction, kind and counter.
 */
const payloadOf = (plain: Uint8Array | undefined, { expectedCounter, ...stream }: Frame) =>
  equalBytes(plain?.subarray(0, HEADER_LENGTH), encodeHeader(stream, expectedCounter))
    ? plain?.subarray(HEADER_LENGTH)
    : undefined

export const sealMobileE2EEV2Frame = (payload: Payload): E2EEFrame => {
  const { nonce, plain } = sealInput(payload)
  return concat(nonce, sealSecretBox(plain, nonce, payload.key))
}

export const openMobileE2EEV2Frame = (frame: Frame): Uint8Array | undefined => {
  const sealed = boxOf(frame)
  return sealed && payloadOf(openSecretBox(sealed.box, sealed.nonce, frame.key), frame)
}

/** Like `sealMobileE2EEV2Frame`, but does not block the event loop. */
export const sealLongFrame = async (payload: Payload): Promise<E2EEFrame> => {
  const { nonce, plain } = sealInput(payload)
  return concat(nonce, await sealLongBox(plain, nonce, payload.key))
}

export const openLongFrame = async (frame: Frame): Promise<Uint8Array | undefined> => {
  const sealed = boxOf(frame)
  return sealed && payloadOf(await openLongBox(sealed.box, sealed.nonce, frame.key), frame)
}

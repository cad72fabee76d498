import { createHash, timingSafeEqual } from 'node:crypto'

const asBuffer = (bytes: Uint8Array): Buffer => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)

export const toB64 = (bytes: Uint8Array): string => asBuffer(bytes).toString('base64')

export const toB64Url = (bytes: Uint8Array): string => asBuffer(bytes).toString('base64url')

/** Decodes base64 with white space or missing padding; throws for any other invalid character. */
export const fromB64 = (text: string): Uint8Array => {
  // Node's decoder silently skips invalid characters, so use its result only if it encodes back to the same text.
  // `atob` is exact but slow.
  const decoded = Buffer.from(text, 'base64')
  return copy(decoded.toString('base64') === text ? decoded : Buffer.from(atob(text), 'latin1'))
}

export const isCanonicalB64 = (text: string): boolean =>
  text.length % 4 === 0 && /^[A-Za-z0-9+/]*={0,2}$/.test(text)

/** Decodes base64 only in its canonical form, and only if it has `length` bytes. */
export const decodeCanonicalB64 = (value: unknown, length: number): Uint8Array | undefined => {
  if (typeof value !== 'string' || value.length !== 4 * Math.ceil(length / 3)) return undefined
  const bytes = Buffer.from(value, 'base64')
  return bytes.length === length && toB64(bytes) === value ? copy(bytes) : undefined
}

/** Compares in constant time. */
export const equalBytes = (a: Uint8Array | undefined, b: Uint8Array): boolean =>
  a !== undefined && a.length === b.length && timingSafeEqual(a, b)

export const utf8 = (text: string): Uint8Array => new TextEncoder().encode(text)

/** Replaces malformed sequences with the replacement character. */
export const fromUtf8 = (bytes: Uint8Array): string => asBuffer(bytes).toString('utf8')

export const uint32 = (value: number): Uint8Array => {
  const bytes = new Uint8Array(4)
  asBuffer(bytes).writeUInt32BE(value)
  return bytes
}

export const uint64 = (value: number | bigint): Uint8Array => {
  const bytes = new Uint8Array(8)
  asBuffer(bytes).writeBigUInt64BE(BigInt(value))
  return bytes
}

/** The bytes in a buffer of their own. Node's small buffers share one. */
export const copy = (bytes: Uint8Array): Uint8Array => new Uint8Array(bytes)

export const concat = (...parts: Uint8Array[]): Uint8Array => {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let offset = 0
  for (const part of parts) {
    whole.set(part, offset)
    offset += part.length
  }
  return whole
}

export const sha256 = async (bytes: Uint8Array): Promise<Uint8Array> =>
  copy(createHash('sha256').update(bytes).digest())

/** The relay's id for a PC, derived from its public key. */
export const relayHostIdFor = async (publicKey: Uint8Array): Promise<string> =>
  toB64Url(await sha256(publicKey)).slice(0, 16)

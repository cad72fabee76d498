// Byte functions of the stand-ins. They share no code with the product, so that each side tests the other.
import { createHash } from 'node:crypto'

export const uint32 = (value: number): Buffer => {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}

export const uint64 = (value: number): Buffer => {
  const bytes = Buffer.alloc(8)
  bytes.writeBigUInt64BE(BigInt(value))
  return bytes
}

/** The value's length, followed by the value. Texts are encoded as UTF-8. */
export const withLength = (value: string | Uint8Array): Buffer => {
  const bytes = Buffer.from(value)
  return Buffer.concat([uint32(bytes.length), bytes])
}

/** The bytes to sign or hash: each name and value with its length, in the given order. */
export const namedFields = (fields: Record<string, string | Uint8Array>): Buffer =>
  Buffer.concat(Object.entries(fields).flat().map(withLength))

export const sha256 = (...pieces: (string | Uint8Array)[]): Buffer =>
  pieces.reduce((hash, piece) => hash.update(piece), createHash('sha256')).digest()

export const base64 = (bytes: Uint8Array): string => Buffer.from(bytes).toString('base64')

export const unbase64 = (text: string): Buffer => Buffer.from(text, 'base64')

// The stand-ins' own byte code. They share none with the product, so that each side checks the other.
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

/** The bytes, or the text as UTF-8, after their length. */
export const sized = (value: string | Uint8Array): Buffer => {
  const bytes = Buffer.from(value)
  return Buffer.concat([uint32(bytes.length), bytes])
}

/** A transcript: every name and every value after its length, in the order given. */
export const namedFields = (fields: Record<string, string | Uint8Array>): Buffer =>
  Buffer.concat(Object.entries(fields).flat().map(sized))

export const sha256 = (...pieces: (string | Uint8Array)[]): Buffer =>
  pieces.reduce((hash, piece) => hash.update(piece), createHash('sha256')).digest()

export const base64 = (bytes: Uint8Array): string => Buffer.from(bytes).toString('base64')

export const unbase64 = (text: string): Buffer => Buffer.from(text, 'base64')

import { parseJson } from '@pelmoria/contract'
import { WIRE_COPY } from './texts'

/** Maximum size of a record as JSON. */
const PLAIN_MAX = 40 * 1024 * 1024
const BOX_MAX = PLAIN_MAX + 1024

/** Encrypts and decrypts boxes for a peer, which is given by its public key in base64. */
export interface Seal {
  seal(plain: Uint8Array, peer: string): { box: Uint8Array; nonce: Uint8Array }
  /** Undefined for a damaged box or one from another sender. */
  open(box: Uint8Array, nonce: Uint8Array, peer: string): Uint8Array | undefined
}

export interface SealedBox {
  /** In base64. */
  nonce: string
  box: Uint8Array
}

/** Throws when files, as base64, would not fit into one `SealedBox`. Called before they are read. */
export const checkFits = (fileBytes: number): void => {
  if (fileBytes * (4 / 3) > PLAIN_MAX) throw new Error(WIRE_COPY.tooBig)
}

export const sealParts = (seal: Seal, value: object, peer: string): SealedBox => {
  const plain = Buffer.from(JSON.stringify(value))
  if (plain.length > PLAIN_MAX) throw new Error(WIRE_COPY.tooBig)
  const { box, nonce } = seal.seal(plain, peer)
  // `slice` copies the box into memory of its own, which can be transferred to another thread.
  return { box: box.slice(), nonce: Buffer.from(nonce).toString('base64') }
}

/** Decrypts and parses a record. Undefined when the box cannot be opened. */
export const openParts = (seal: Seal, nonce: string, parts: readonly Uint8Array[], peer: string): unknown => {
  const box = Buffer.concat(parts)
  if (box.length > BOX_MAX) return undefined
  const plain = seal.open(box, Buffer.from(nonce, 'base64'), peer)
  return plain && parseJson(Buffer.from(plain.buffer, plain.byteOffset, plain.length).toString())
}

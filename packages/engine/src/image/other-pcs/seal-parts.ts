import { parseJson } from '@pelmoria/contract'
import { WIRE_COPY } from './texts'

/** Of a record as JSON. */
const PLAIN_MAX = 40 * 1024 * 1024
const BOX_MAX = PLAIN_MAX + 1024

/** Boxes between this PC and one whose public key is given in base64. */
export interface Seal {
  seal(plain: Uint8Array, peer: string): { box: Uint8Array; nonce: Uint8Array }
  /** Undefined for a box that was damaged or comes from someone else. */
  open(box: Uint8Array, nonce: Uint8Array, peer: string): Uint8Array | undefined
}

export interface SealedBox {
  /** In base64. */
  nonce: string
  box: Uint8Array
}

/** Fails for files that cannot fit into a box, before they are read. */
export const checkFits = (fileBytes: number): void => {
  if (fileBytes * (4 / 3) > PLAIN_MAX) throw new Error(WIRE_COPY.tooBig)
}

export const sealParts = (seal: Seal, value: object, peer: string): SealedBox => {
  const plain = Buffer.from(JSON.stringify(value))
  if (plain.length > PLAIN_MAX) throw new Error(WIRE_COPY.tooBig)
  const { box, nonce } = seal.seal(plain, peer)
  // The copy has memory of its own, which can move to another thread.
  return { box: box.slice(), nonce: Buffer.from(nonce).toString('base64') }
}

/** The record of a box; undefined when it does not open. */
export const openParts = (seal: Seal, nonce: string, parts: readonly Uint8Array[], peer: string): unknown => {
  const box = Buffer.concat(parts)
  if (box.length > BOX_MAX) return undefined
  const plain = seal.open(box, Buffer.from(nonce, 'base64'), peer)
  return plain && parseJson(Buffer.from(plain.buffer, plain.byteOffset, plain.length).toString())
}

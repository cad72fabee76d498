// NaCl's secretbox for megabytes of data. The result is the same, but the event loop can run between the steps.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { Poly1305 } from '@noble/ciphers/_poly1305.js'
import { xsalsa20 } from '@noble/ciphers/salsa.js'
import { equalBytes } from '../bytes'
import { TAG_LENGTH } from './box'

/** Encrypting this many bytes takes a few milliseconds. */
const STEP_BYTES = 256 * 1024
const CIPHER_BLOCK = 64
/** The first bytes of the cipher stream are the authentication key; the text is encrypted with those after them. */
const AUTH_KEY_LENGTH = 32

async function* steps(bytes: Uint8Array): AsyncGenerator<{ piece: Uint8Array; start: number }> {
  for (let start = 0; start < bytes.length; start += STEP_BYTES) {
    if (start > 0) await nextTurn()
    yield { piece: bytes.subarray(start, start + STEP_BYTES), start }
  }
}

/** Encrypts in place. `bytes` must begin with free space for the authentication key. */
const cipher = async (bytes: Uint8Array, nonce: Uint8Array, key: Uint8Array): Promise<void> => {
  for await (const { piece, start } of steps(bytes)) xsalsa20(key, nonce, piece, piece, start / CIPHER_BLOCK)
}

const tagOf = async (ciphered: Uint8Array, authKey: Uint8Array): Promise<Uint8Array> => {
  const tag = new Poly1305(authKey)
  for await (const { piece } of steps(ciphered)) tag.update(piece)
  return tag.digest()
}

export const sealLongBox = async (
  plain: Uint8Array,
  nonce: Uint8Array,
  key: Uint8Array,
): Promise<Uint8Array> => {
  const buffer = new Uint8Array(AUTH_KEY_LENGTH + plain.length)
  buffer.set(plain, AUTH_KEY_LENGTH)
  await cipher(buffer, nonce, key)
  const tag = await tagOf(buffer.subarray(AUTH_KEY_LENGTH), buffer.slice(0, AUTH_KEY_LENGTH))
  buffer.set(tag, AUTH_KEY_LENGTH - TAG_LENGTH)
  return buffer.subarray(AUTH_KEY_LENGTH - TAG_LENGTH)
}

export const openLongBox = async (
  box: Uint8Array,
  nonce: Uint8Array,
  key: Uint8Array,
): Promise<Uint8Array | undefined> => {
  const ciphered = box.subarray(TAG_LENGTH)
  const tag = await tagOf(ciphered, xsalsa20(key, nonce, new Uint8Array(AUTH_KEY_LENGTH)))
  if (!equalBytes(box.subarray(0, TAG_LENGTH), tag)) return undefined
  const buffer = new Uint8Array(AUTH_KEY_LENGTH + ciphered.length)
  buffer.set(ciphered, AUTH_KEY_LENGTH)
  await cipher(buffer, nonce, key)
  return buffer.subarray(AUTH_KEY_LENGTH)
}

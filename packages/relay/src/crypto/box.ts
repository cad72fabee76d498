// NaCl's box and secretbox (X25519, XSalsa20-Poly1305). Encrypted bytes begin with the 16-byte tag.
import { randomBytes } from 'node:crypto'
import { hsalsa, xsalsa20poly1305 } from '@noble/ciphers/salsa.js'
import { x25519 } from '@noble/curves/ed25519.js'
import { copy, fromB64, utf8 } from '../bytes'

export const KEY_LENGTH = 32
export const NONCE_LENGTH = 24
export const TAG_LENGTH = 16

export interface KeyPair {
  publicKey: Uint8Array
  secretKey: Uint8Array
}

/** The key pair of a secret key; without one, a new key pair. */
export const boxKeyPair = (secretKey: Uint8Array = copy(randomBytes(KEY_LENGTH))): KeyPair => ({
  publicKey: x25519.getPublicKey(secretKey),
  secretKey,
})

const toWords = (bytes: Uint8Array) => new Uint32Array(copy(bytes).buffer)

/** `crypto_box_beforenm`: the X25519 point passed through HSalsa20. Throws for a key of wrong length or low order. */
export const boxSharedKey = (publicKey: Uint8Array, secretKey: Uint8Array): Uint8Array => {
  const point = x25519.getSharedSecret(secretKey, publicKey)
  const key = new Uint32Array(8)
  hsalsa(toWords(utf8('expand 32-byte k')), toWords(point), new Uint32Array(4), key)
  return new Uint8Array(key.buffer)
}

export const sealSecretBox = (plain: Uint8Array, nonce: Uint8Array, key: Uint8Array): Uint8Array =>
  xsalsa20poly1305(key, nonce).encrypt(plain)

export const openSecretBox = (box: Uint8Array, nonce: Uint8Array, key: Uint8Array): Uint8Array | undefined =>
  undefinedOnError(() => xsalsa20poly1305(key, nonce).decrypt(box))

/** Runs the function. Returns undefined if it throws, as the primitives do for forged or damaged data. */
export const undefinedOnError = <T>(work: () => T): T | undefined => {
  try {
    return work()
  } catch {
    return undefined
  }
}

export interface PcSeal {
  /** Throws for an invalid peer key. */
  seal(plain: Uint8Array, peerPublicKeyB64: string): { box: Uint8Array; nonce: Uint8Array }
  open(box: Uint8Array, nonce: Uint8Array, peerPublicKeyB64: string): Uint8Array | undefined
}

/** Encrypts and decrypts between this secret key and a peer's public key. */
export const pcSeal = (secretKey: Uint8Array): PcSeal => {
  const keyWith = (peerPublicKeyB64: string) => boxSharedKey(fromB64(peerPublicKeyB64), secretKey)
  return {
    seal: (plain, peer) => {
      const nonce = copy(randomBytes(NONCE_LENGTH))
      return { box: sealSecretBox(plain, nonce, keyWith(peer)), nonce }
    },
    open: (box, nonce, peer) => undefinedOnError(() => openSecretBox(box, nonce, keyWith(peer))),
  }
}

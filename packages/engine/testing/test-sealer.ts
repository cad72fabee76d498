import type { Sealer } from '../src/vault'

/** Replaces the keychain of one PC. It decrypts only what a sealer with the same `pc` encrypted. */
export const testSealer = (pc = 'this-pc'): Sealer => ({
  available: () => true,
  seal: (text) => Buffer.from(`${pc}:${text}`).reverse(),
  open(bytes) {
    const text = Buffer.from(bytes).reverse().toString()
    if (!text.startsWith(`${pc}:`)) throw new Error('sealed elsewhere')
    return text.slice(pc.length + 1)
  },
})

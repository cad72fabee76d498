import type { Sealer } from '../src/vault'

/** Stands in for the keychain of one PC: it opens only what a sealer of the same PC sealed. */
export const testSealer = (pc = 'this-pc'): Sealer => ({
  available: () => true,
  seal: (text) => Buffer.from(`${pc}:${text}`).reverse(),
  open(bytes) {
    const text = Buffer.from(bytes).reverse().toString()
    if (!text.startsWith(`${pc}:`)) throw new Error('sealed elsewhere')
    return text.slice(pc.length + 1)
  },
})

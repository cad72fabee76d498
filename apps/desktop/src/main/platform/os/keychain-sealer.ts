import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { Sealer } from '@pelmoria/engine'

const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16

/**
 * Encrypts with one random key that is stored in the system's keychain. `ready` fetches the key once: the package's
 * synchronous calls would block the whole process while a locked keychain waits for the person.
 */
export const keychainSealer = (service: string): Required<Sealer> => {
  let key: Buffer | undefined
  let fetching: Promise<void> | undefined
  let failed = false

  const fetchKey = async () => {
    try {
      key = await keyFromKeychain(service)
      failed = false
    } catch (error) {
      if (!failed) console.error(`[pelmoria] the keychain cannot be used: ${(error as Error).message}`)
      failed = true
      fetching = undefined // the next use tries again
    }
  }
  const requireKey = (): Buffer => {
    if (!key) throw new Error('the keychain has not been reached')
    return key
  }

  return {
    ready: () => (fetching ??= fetchKey()),
    // True before the keychain was asked, so that a vault without a file opens as empty at once. False after a failure.
    available: () => !failed,
    seal(text) {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv('aes-256-gcm', requireKey(), nonce)
      return Buffer.concat([nonce, cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()])
    },
    open(bytes) {
      const nonce = bytes.subarray(0, NONCE_BYTES)
      const decipher = createDecipheriv('aes-256-gcm', requireKey(), nonce, { authTagLength: TAG_BYTES })
      decipher.setAuthTag(bytes.subarray(-TAG_BYTES))
      return Buffer.concat([
        decipher.update(bytes.subarray(NONCE_BYTES, -TAG_BYTES)),
        decipher.final(),
      ]).toString()
    },
  }
}

const keyFromKeychain = async (service: string): Promise<Buffer> => {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // By default the package falls back to the kernel's keyring, which is lost at the next boot.
  const entry = new AsyncEntry(service, 'sealing-key', { linux: { store: 'secret-service' } })
  // `getSecret` rejects if the keychain is locked. So an existing key never looks like a missing one, which would be
  // replaced.
  let stored = await entry.getSecret()
  if (!stored) {
    await entry.setSecret(Buffer.from(randomBytes(KEY_BYTES).toString('base64'))) // some keychains store only text
    stored = await entry.getSecret()
  }
  const key = Buffer.from(Buffer.from(stored ?? []).toString(), 'base64')
  if (key.length !== KEY_BYTES) throw new Error('its entry holds no key')
  return key
}

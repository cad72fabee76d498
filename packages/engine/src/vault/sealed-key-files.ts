/**
 * Small secrets of other features, each encrypted in a file of its own with the keychain. They are not part of the
 * vault.
 */
import { existsSync, rmSync } from 'node:fs'
import { fields, parseJson } from '@pelmoria/contract'
import { readIfPresent, readJson, writePrivateFile } from '../core'
import type { Sealer } from './sealer'
import { IMAGE_KEYS_COPY } from './texts'

const UNAVAILABLE = 'keychain_unavailable'

interface SealedFile<Value> {
  /** Works without the keychain. */
  exists(): boolean
  /** Unlocks the keychain. Await this before the first `get` or `set`. */
  ready(): Promise<void>
  /** Null if there is no value or it cannot be decrypted. */
  get(): Value | null
  set(value: Value): void
  clear(): void
}

export type ImageKeys = ReturnType<typeof safeStorageVault>
export type GithubToken = SealedFile<{ token: string; login: string }>
export type CardKeys = SealedFile<{ invokeUrl: string; secret: string }>

/** "image-keys.json": the keys of picture and video providers. */
export const safeStorageVault = (file: string, sealer: Sealer) => {
  /** The keys of the other providers. Throws if the file exists but cannot be read, so that they are not lost. */
  const otherKeys = (provider: string) =>
    Object.entries(fields(parseJson(readIfPresent(file)?.toString() ?? ''))).filter(
      ([id, sealed]) => id !== provider && typeof sealed === 'string',
    )
  return {
    /** Unlocks the keychain. Await this before the first `get` or `set`. */
    ready: async () => sealer.ready?.(),
    /** Whether a key is stored. Works without the keychain. */
    has: (provider: string): boolean => typeof fields(readJson(file))[provider] === 'string',
    get: (provider: string): string | null => unseal(sealer, fields(readJson(file))[provider]),
    set(provider: string, key: string): void {
      const sealed = seal(sealer, key, IMAGE_KEYS_COPY.unavailable)
      write(file, Object.fromEntries([...otherKeys(provider), [provider, sealed]]))
    },
    clear: (provider: string): void => write(file, Object.fromEntries(otherKeys(provider))),
  }
}

/** The file "github-oauth.json" with the GitHub token that the person granted for team rooms. */
export const safeStorageGithubToken = (file: string, sealer: Sealer): GithubToken => ({
  exists: () => existsSync(file),
  ready: async () => sealer.ready?.(),
  get() {
    const { token: sealed, login } = fields(readJson(file))
    const token = unseal(sealer, sealed)
    return token !== null && typeof login === 'string' ? { token, login } : null
  },
  set: ({ token, login }) => write(file, { token: seal(sealer, token, UNAVAILABLE), login }),
  clear: () => rmSync(file, { force: true }),
})

/** Stores the access key of the business-card reader's text recognition service, encrypted, in "cards-ocr.json". */
export const safeStorageCardKeys = (file: string, sealer: Sealer): CardKeys => ({
  exists: () => existsSync(file),
  ready: async () => sealer.ready?.(),
  get() {
    const { invokeUrl, secret } = fields(parseJson(unseal(sealer, fields(readJson(file)).sealed) ?? ''))
    return typeof invokeUrl === 'string' && typeof secret === 'string' ? { invokeUrl, secret } : null
  },
  set: ({ invokeUrl, secret }) =>
    write(file, { sealed: seal(sealer, JSON.stringify({ invokeUrl, secret }), UNAVAILABLE) }),
  clear: () => rmSync(file, { force: true }),
})

const write = (file: string, record: object): void => writePrivateFile(file, JSON.stringify(record))

const seal = (sealer: Sealer, text: string, refusal: string): string => {
  if (!sealer.available()) throw new Error(refusal)
  return sealer.seal(text).toString('base64')
}

const unseal = (sealer: Sealer, sealed: unknown): string | null => {
  try {
    return typeof sealed === 'string' && sealer.available()
      ? sealer.open(Buffer.from(sealed, 'base64'))
      : null
  } catch {
    return null // encrypted by another user or PC
  }
}

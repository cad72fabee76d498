/*
 * Turns an untrusted response into a typed manifest, or null. The response holds the manifest as a
 * text beside its signature; the text is parsed only after the signature has matched, and then its
 * version and file entries are checked.
 */
import { createPublicKey, verify } from 'node:crypto'
import { fields, isRecord, parseJson } from '@pelmoria/contract'

export interface UpdateFile {
  url: string
  sha256: string
  size: number
}

interface Manifest {
  version: string
  /** The key is the processor: "x64" or "arm64". */
  files: Record<string, UpdateFile | undefined>
}

/** Parses a feed's response. Null unless the manifest is well-formed and signed by the publisher. */
export const verifyManifest = (body: unknown, publicKey: string): Manifest | null => {
  const { manifest, signature } = fields(body)
  if (typeof manifest !== 'string' || typeof signature !== 'string') return null
  // The signature covers the exact text, so even one added blank makes it fail. Parsing and
  // serialising again before this step could change the text.
  if (!isSigned(manifest, signature, publicKey)) return null
  const { version, files } = fields(parseJson(manifest))
  if (typeof version !== 'string' || !/^\d+\.\d+\.\d+$/.test(version)) return null
  if (!isRecord(files) || !Object.values(files).every(isUpdateFile)) return null
  return { version, files: files as Manifest['files'] }
}

const isSigned = (text: string, signature: string, publicKey: string): boolean => {
  try {
    const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' })
    // The algorithm is null because an Ed25519 key determines its own hashing.
    return verify(null, Buffer.from(text), key, Buffer.from(signature, 'base64'))
  } catch {
    return false // an invalid key verifies nothing
  }
}

const isUpdateFile = (entry: unknown): boolean => {
  const { url, sha256, size } = fields(entry)
  return (
    typeof url === 'string' &&
    url.startsWith('https://') &&
    typeof sha256 === 'string' &&
    /^[0-9a-f]{64}$/.test(sha256) &&
    typeof size === 'number'
  )
}

/** The format of the vault's files: a magic text, a nonce, the content encrypted with AES-256-GCM, and the tag. */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'

const MAGIC = Buffer.from('PVLT1')
const NONCE_BYTES = 12
const TAG_BYTES = 16

export const sealFile = (key: Buffer, content: Buffer): Buffer => {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv('aes-256-gcm', key, nonce).setAAD(MAGIC)
  return Buffer.concat([MAGIC, nonce, cipher.update(content), cipher.final(), cipher.getAuthTag()])
}

/** Returns null for a file that was damaged, changed or encrypted with another key. */
export const unsealFile = (key: Buffer, file: Buffer): Buffer | null => {
  const start = MAGIC.length + NONCE_BYTES
  if (file.length < start + TAG_BYTES || !file.subarray(0, MAGIC.length).equals(MAGIC)) return null
  try {
    const decipher = createDecipheriv('aes-256-gcm', key, file.subarray(MAGIC.length, start))
    decipher.setAAD(MAGIC).setAuthTag(file.subarray(-TAG_BYTES))
    return Buffer.concat([decipher.update(file.subarray(start, -TAG_BYTES)), decipher.final()])
  } catch {
    return null
  }
}

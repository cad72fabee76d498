/** What vault.bin holds: the magic, a nonce, the body as JSON under AES-256-GCM, and the tag. */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { type ChatUse, fields, isRecord, type VaultGrant, type VaultItem } from '@pelmoria/contract'

const MAGIC = Buffer.from('PVLT1')
const NONCE_BYTES = 12
const TAG_BYTES = 16

export interface ChatGrant extends VaultGrant {
  /** The id of the token. */
  item: string
  use: ChatUse
}

export interface VaultBody {
  v: 1
  /** Grows with every write, so that an older copy of the file is noticed. */
  gen: number
  items: VaultItem[]
  neverSave?: string[]
  chatGrants?: ChatGrant[]
}

export const emptyBody = (): VaultBody => ({ v: 1, gen: 0, items: [] })

/** A copy to change. It shares the texts, which may be large. */
export const copyOf = <Data>(data: Data): Data => {
  if (Array.isArray(data)) return data.map(copyOf) as Data
  if (!isRecord(data)) return data
  return Object.fromEntries(Object.entries(data).map(([name, value]) => [name, copyOf(value)])) as Data
}

export const encryptBody = (key: Buffer, { v, gen, items, neverSave, chatGrants }: VaultBody): Buffer => {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv('aes-256-gcm', key, nonce).setAAD(MAGIC)
  const json = JSON.stringify({ v, gen, items, neverSave, chatGrants })
  return Buffer.concat([MAGIC, nonce, cipher.update(json, 'utf8'), cipher.final(), cipher.getAuthTag()])
}

/** Null for a file that was damaged or changed. */
export const decryptBody = (key: Buffer, file: Buffer): VaultBody | null => {
  const start = MAGIC.length + NONCE_BYTES
  if (file.length < start + TAG_BYTES || !file.subarray(0, MAGIC.length).equals(MAGIC)) return null
  try {
    const decipher = createDecipheriv('aes-256-gcm', key, file.subarray(MAGIC.length, start))
    decipher.setAAD(MAGIC).setAuthTag(file.subarray(-TAG_BYTES))
    const json = Buffer.concat([decipher.update(file.subarray(start, -TAG_BYTES)), decipher.final()])
    const body: unknown = JSON.parse(json.toString())
    const { v, gen, items } = fields(body)
    return v === 1 && Number.isSafeInteger(gen) && Array.isArray(items) ? (body as VaultBody) : null
  } catch {
    return null
  }
}

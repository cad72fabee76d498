/** What vault.bin holds, as sealed JSON. */
import { type ChatUse, fields, parseJson, type VaultGrant, type VaultItem } from '@pelmoria/contract'
import { openFile, sealFile } from './sealed-file'

export interface ChatGrant extends VaultGrant {
  /** The id of the token. */
  item: string
  use: ChatUse
}

export interface VaultBody {
  /** 2 when a large file is stored apart: older versions, which would lose it, refuse such a body. */
  v: 1 | 2
  /** Grows with every write, so that an older copy of the file is noticed. */
  gen: number
  items: VaultItem[]
  neverSave?: string[]
  chatGrants?: ChatGrant[]
}

export const emptyBody = (): VaultBody => ({ v: 1, gen: 0, items: [] })

export const encryptBody = (key: Buffer, { gen, items, neverSave, chatGrants }: VaultBody): Buffer => {
  const v = items.some((item) => item.fields.some(({ apart }) => apart)) ? 2 : 1
  return sealFile(key, Buffer.from(JSON.stringify({ v, gen, items, neverSave, chatGrants })))
}

/** Null for a file that was damaged or changed, or that a newer version wrote. */
export const decryptBody = (key: Buffer, file: Buffer): VaultBody | null => {
  const body = parseJson(openFile(key, file)?.toString() ?? '')
  const { v, gen, items } = fields(body)
  const known = v === 1 || v === 2
  return known && Number.isSafeInteger(gen) && Array.isArray(items) ? (body as VaultBody) : null
}

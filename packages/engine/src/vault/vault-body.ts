/** The content of vault.bin, which is encrypted JSON. */
import { type ChatUse, fields, parseJson, type VaultGrant, type VaultItem } from '@pelmoria/contract'
import { sealFile, unsealFile } from './sealed-file'

export interface ChatGrant extends VaultGrant {
  /** The id of the item with the token. */
  item: string
  use: ChatUse
}

export interface VaultBody {
  /** 2 if a large file is stored apart. Older versions, which would lose that file, refuse such a body. */
  v: 1 | 2
  /** Increases with every write, so that an older copy of the file is recognized. */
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

/** Returns null for a file that was damaged or changed, or that a newer version wrote. */
export const decryptBody = (key: Buffer, file: Buffer): VaultBody | null => {
  const body = parseJson(unsealFile(key, file)?.toString() ?? '')
  const { v, gen, items } = fields(body)
  const isKnownVersion = v === 1 || v === 2
  return isKnownVersion && Number.isSafeInteger(gen) && Array.isArray(items) ? (body as VaultBody) : null
}

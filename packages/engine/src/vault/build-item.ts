import { randomUUID } from 'node:crypto'
import { lstatSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import {
  LOGIN_TOTP,
  loginOrigin,
  parseTotp,
  type SecretFieldInput,
  type SecretInput,
  VAULT_COPY,
  VAULT_FILE_MAX_BYTES,
  VAULT_TEXT_MAX,
  type VaultField,
  type VaultItem,
} from '@pelmoria/contract'
import { bareKey } from '../core'
import { grantsStillValid } from './grant-rules'
import { VAULT_STORE_COPY } from './texts'

/**
 * Builds the item to store from a validated input and the stored item, if any. Reads the files that the input names.
 */
export const buildItem = (input: SecretInput, old: VaultItem | undefined, now: number): VaultItem => {
  const { name, kind, note, origins = [], fields } = input
  const hasNewValue = fields.some(({ value }) => value)
  const item: VaultItem = {
    id: old?.id ?? randomUUID(),
    name,
    kind,
    ...(note && { note }),
    fields: fields.map((field) => buildField(field, kind === 'login', old)),
    ...(kind === 'login' && {
      origins: [...new Set(origins.flatMap((origin) => loginOrigin(origin) ?? []))],
    }),
    grants: old?.grants ?? [],
    createdAt: old?.createdAt ?? now,
    updatedAt: now,
    ...(old?.lastUsedAt !== undefined && { lastUsedAt: old.lastUsedAt }),
    ...(old?.lastUsedBy && { lastUsedBy: old.lastUsedBy }),
    ...(old?.exposedAt !== undefined && !hasNewValue && { exposedAt: old.exposedAt }),
  }
  return { ...item, grants: grantsStillValid(item, old?.name ?? name) }
}

const buildField = (input: SecretFieldInput, isLogin: boolean, old?: VaultItem): VaultField => {
  const { name, type, was = name } = input
  const secret = !(isLogin && name === 'username')
  // Text copied from a web page often ends in a space, and then services reject the key. Only a password may end in
  // one.
  const value = isLogin && secret ? input.value : input.value && bareKey(input.value)
  if (!value) {
    // A login's fields cannot be renamed: a password renamed to "username" would be listed in plain text.
    const kept = old?.fields.find((field) => field.name === (isLogin ? name : was) && field.type === type)
    if (!kept) throw new Error(input.value ? VAULT_COPY.empty : VAULT_STORE_COPY.missing)
    return { ...kept, name, secret }
  }
  if (type === 'file') {
    const bytes = readSmallFile(value)
    if (!bytes) throw new Error(VAULT_STORE_COPY.notFile(name))
    return { name, type, secret, value: bytes.toString('base64') }
  }
  if (value.length > VAULT_TEXT_MAX) throw new Error(VAULT_STORE_COPY.tooBig(name))
  if (value.includes('\0')) throw new Error(VAULT_STORE_COPY.nul(name))
  if (!isLogin || name !== LOGIN_TOTP) return { name, type, secret, value }
  const spec = parseTotp(value)
  if (!spec) throw new Error(VAULT_COPY.totp)
  const { secret: seed, ...otp } = spec
  return { name, type, secret, value: seed, otp }
}

/** Reads a regular file that is not a link, not empty and not too large. */
const readSmallFile = (given: string): Buffer | undefined => {
  const file = given.startsWith('~/') ? path.join(homedir(), given.slice(2)) : given
  try {
    const stats = lstatSync(file)
    if (!stats.isFile() || stats.size > VAULT_FILE_MAX_BYTES) return undefined
    const bytes = readFileSync(file)
    return bytes.length > 0 && bytes.length <= VAULT_FILE_MAX_BYTES ? bytes : undefined
  } catch {
    return undefined
  }
}

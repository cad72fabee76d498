import type { ProviderId } from '../agents/provider'
import type { TotpSettings } from './totp'

export const VAULT_TEXT_MAX = 65_536
export const VAULT_FILE_MAX_BYTES = 1_048_576

export type SecretKind = 'login' | 'token'
export type SecretFieldType = 'text' | 'file'

/** The browser may fill these fields of a login on one site. */
export interface FillUse {
  kind: 'fill'
  origin: string
  fields: string[]
}

/** One exact run: these bytes of script and interpreter, these arguments, these values. */
export interface RunUse {
  kind: 'run'
  interpreter: string
  sha256: string
  interpreterSha256: string
  args: string[]
  /** "name.FIELD" entries, sorted. */
  env: string[]
  at: { kind: 'path'; script: string; cwd: string }
}

/** A provider's conversations get this field of a token. */
export interface ChatUse {
  kind: 'chat'
  provider: ProviderId
  field: string
}

export type GrantUse = FillUse | RunUse | ChatUse

/** A standing permission to use a secret in one exact way without a card. */
export interface VaultGrant {
  id: string
  use: GrantUse
  createdAt: number
  uses: number
  lastUsedAt?: number
}

export interface VaultField {
  name: string
  type: SecretFieldType
  /** False only for a login's username. */
  secret: boolean
  /** The text itself, or a file's bytes in base64. */
  value: string
  /** Set for a large file, which has a file and a key of its own in the vault. `value` is then empty. */
  apart?: { id: string; key: string; size: number }
  /** Only on a login's "totp" field, whose value is the seed. */
  otp?: TotpSettings
}

/** Who used a secret, and what allowed it. */
export interface SecretUser {
  sessionKey: string
  title: string
  how: 'card' | 'grant' | 'auto'
}

export interface VaultItem {
  id: string
  name: string
  kind: SecretKind
  note?: string
  fields: VaultField[]
  /** The sites of a login. */
  origins?: string[]
  grants: VaultGrant[]
  createdAt: number
  updatedAt: number
  lastUsedAt?: number
  lastUsedBy?: SecretUser
  /** When a value was seen in a conversation; a new value clears it. */
  exposedAt?: number
}

export interface VaultFieldView extends Pick<VaultField, 'name' | 'type' | 'secret'> {
  /** Characters of a text, bytes of a file. */
  size: number
  /** The value, only when it is no secret. */
  text?: string
}

/** An item as pages and tools see it: without any secret value, and with its chat grants. */
export interface VaultItemView extends Omit<VaultItem, 'fields'> {
  fields: VaultFieldView[]
}

/** "foreign": sealed on another PC or by another user. "unavailable": the keychain cannot be used. */
export type VaultState = 'ok' | 'foreign' | 'unavailable' | 'corrupt'

export interface VaultListing {
  state: VaultState
  secrets: VaultItemView[]
  /** An older copy of the file was put back, so all grants were dropped. Told once. */
  rolledBack?: true
  /** Sites on which the browser never offers to save a login. */
  neverSave?: string[]
}

/** One stored value, for the scanner and for a run's environment. It never leaves the engine. */
export interface SecretValue {
  name: string
  field: string
  type: SecretFieldType
  /** The text itself, or a file's bytes in base64. Empty for a large file that was lost or damaged. */
  value: string
}

/** Splits a "name.FIELD" entry at its last point. */
export const splitEnvEntry = (entry: string): { name: string; field: string } => {
  const point = entry.lastIndexOf('.')
  return { name: entry.slice(0, Math.max(point, 0)), field: entry.slice(point + 1) }
}

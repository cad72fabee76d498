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

/** One exact command: the same bytes of script and interpreter, the same arguments, the same values. */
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

/** The use of one field of a token by all conversations of a provider. */
export interface ChatUse {
  kind: 'chat'
  provider: ProviderId
  field: string
}

export type GrantUse = FillUse | RunUse | ChatUse

/** A permanent permission to use a secret in one exact way without asking. */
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
  /** False only for the username of a login. */
  secret: boolean
  /** The text itself, or a file's bytes in base64. */
  value: string
  /** Set for a large file, which is stored in a separate file with its own key. `value` is then "". */
  apart?: { id: string; key: string; size: number }
  /** Only on the "totp" field of a login. Its value is the seed. */
  otp?: TotpSettings
}

/** Who used a secret, and which permission allowed it. */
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
  /** When a value appeared in a conversation. A new value resets this. */
  exposedAt?: number
}

export interface VaultFieldView extends Pick<VaultField, 'name' | 'type' | 'secret'> {
  /** Characters of a text, or bytes of a file. */
  size: number
  /** The value, only when it is not secret. */
  text?: string
}

/**
 * An item for pages and tools, without secret values. Its `grants` include those that the person gave in a chat, which
 * are stored apart from the items.
 */
export interface VaultItemView extends Omit<VaultItem, 'fields'> {
  fields: VaultFieldView[]
}

/** "foreign": encrypted on another PC or by another user. "unavailable": the system's keychain cannot be used. */
export type VaultState = 'ok' | 'foreign' | 'unavailable' | 'corrupt'

export interface VaultListing {
  state: VaultState
  secrets: VaultItemView[]
  /** An older copy of the vault file was restored, so all grants were removed. Reported once. */
  rolledBack?: true
  /** Sites on which the browser never offers to save a login. */
  neverSave?: string[]
}

/** One stored value, for the secret scanner and for the environment of a command. Pages never get it. */
export interface SecretValue {
  name: string
  field: string
  type: SecretFieldType
  /** The text itself, or a file's bytes in base64. "" for a large file that is lost or damaged. */
  value: string
}

/** Splits a "name.FIELD" entry at its last dot. */
export const splitEnvEntry = (entry: string): { name: string; field: string } => {
  const point = entry.lastIndexOf('.')
  return { name: entry.slice(0, Math.max(point, 0)), field: entry.slice(point + 1) }
}

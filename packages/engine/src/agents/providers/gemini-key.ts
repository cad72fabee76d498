import { bareKey, failureText } from '../../core'
import { variable } from '../gemini/settings-files'
import type { Environment } from '../search-path'
import { GEMINI_KEY_COPY, PROVIDER_COPY } from './texts'

const ITEM = 'gemini'
const FIELD = 'GEMINI_API_KEY'
/** The grant that lets Gemini conversations use the key. */
const GEMINI_CHAT_USE = { kind: 'chat', provider: 'gemini', field: FIELD } as const

interface SecretField {
  name: string
  type: 'text' | 'file'
  /** If absent, the stored value is kept. */
  value?: string
}

interface SecretItem {
  id: string
  name: string
  kind: string
  note?: string
  fields: SecretField[]
  grants: { id: string; use: { kind: string; provider?: string } }[]
}

/** The parts of the secret vault that the Gemini key needs. */
export interface KeyVault {
  /** Opens the system's keychain, which the vault needs for its first write. */
  ready?(): Promise<void>
  /** The secrets are readable only in the state "ok". */
  list(): { state: string; secrets: SecretItem[] }
  put(item: { id?: string; name: string; kind: string; note?: string; fields: SecretField[] }): unknown
  remove(id: string): boolean
  addGrant(name: string, use: typeof GEMINI_CHAT_USE): object | null
  revokeGrant(id: string, grantId: string): boolean
  /** The secret that is granted to the provider's conversations. */
  chatSecret(provider: 'gemini'): { name: string; grantId: string; value: string } | null
}

export interface KeyAnswer {
  ok: boolean
  message: string
}

export interface GeminiKeyDeps {
  /** Absent if this PC has no vault. */
  vault?: KeyVault
  /** Stores the key for the outside program `gemini-api`, which agents use for pictures, speech and second opinions. */
  keychain: {
    save(key: string): Promise<KeyAnswer>
    clear(): Promise<KeyAnswer>
  }
  /** Whether the key comes from the environment. The vault's key is not used then. */
  envKey(): boolean
  changed(): Promise<void>
}

export type VaultKey = { state: 'on'; key: string; name: string; grantId: string } | { state: 'available' }

const isOpen = (vault?: KeyVault): vault is KeyVault => vault?.list().state === 'ok'

/**
 * The state of the vault's key for Gemini conversations: "on" with the key, "available" if one could be granted, or
 * null while the vault is closed.
 */
export const geminiVaultKey = (vault?: KeyVault): VaultKey | null => {
  if (!isOpen(vault)) return null
  const granted = vault.chatSecret('gemini')
  if (!granted) return { state: 'available' }
  return { state: 'on', key: granted.value, name: granted.name, grantId: granted.grantId }
}

/** Whether the environment contains a key. It takes precedence over the vault's. */
export const geminiKeyFromEnv = (env: Environment = process.env): boolean => !!variable(env, FIELD)

/** Printable ASCII characters without spaces. */
const geminiKeyOk = (key: string): boolean => /^[!-~]{8,512}$/.test(key)

/**
 * Grants the vault's key to Gemini conversations, after storing the pasted one if there is any. Returns null on
 * success, "need" if the vault has no key, otherwise an error text.
 */
export const turnOnGeminiKey = (vault: KeyVault | undefined, pasted?: string): 'need' | string | null => {
  try {
    if (!isOpen(vault)) return PROVIDER_COPY.geminiVaultClosed
    if (pasted !== undefined) {
      const refusal = storeKey(vault, bareKey(pasted))
      if (refusal) return refusal
    }
    const granted = vault.chatSecret('gemini')
    if (granted && (pasted === undefined || granted.name === ITEM)) return null
    // Another secret is granted: replace it by the pasted key.
    if (granted && !turnOffGeminiKey(vault)) return PROVIDER_COPY.geminiVaultClosed
    if (!storedKey(vault)) return 'need'
    return vault.addGrant(ITEM, GEMINI_CHAT_USE) ? null : PROVIDER_COPY.geminiVaultClosed
  } catch (error) {
    return failureText(error) || PROVIDER_COPY.geminiVaultClosed
  }
}

/** Returns an error text, or null on success. */
const storeKey = (vault: KeyVault, key: string): string | null => {
  if (!geminiKeyOk(key)) return PROVIDER_COPY.geminiBadKey
  const item = vault.list().secrets.find(({ name }) => name === ITEM)
  if (item && item.kind !== 'token') return PROVIDER_COPY.geminiNameTaken(ITEM)
  vault.put({
    ...(item && idAndNote(item)),
    name: ITEM,
    kind: 'token',
    fields: [...otherFields(item), { name: FIELD, type: 'text', value: key }],
  })
  return null
}

const storedKey = (vault: KeyVault): SecretItem | undefined =>
  vault
    .list()
    .secrets.find(
      ({ name, kind, fields }) =>
        name === ITEM &&
        kind === 'token' &&
        fields.some((field) => field.name === FIELD && field.type === 'text'),
    )

const idAndNote = ({ id, note }: SecretItem) => ({ id, ...(note !== undefined && { note }) })

const otherFields = (item?: SecretItem): SecretField[] =>
  (item?.fields ?? []).filter(({ name }) => name !== FIELD).map(({ name, type }) => ({ name, type }))

/** Revokes the key from Gemini conversations. Returns whether that worked. */
export const turnOffGeminiKey = (vault?: KeyVault): boolean => {
  try {
    if (!isOpen(vault)) return false
    for (const { id, grants } of vault.list().secrets) {
      const lending = grants.filter(({ use }) => use.kind === 'chat' && use.provider === 'gemini')
      for (const grant of lending) vault.revokeGrant(id, grant.id)
    }
    return true
  } catch {
    return false // the vault could not be written
  }
}

/** Removes the key from the vault. Other fields of the same secret stay. */
export const forgetGeminiKey = (vault?: KeyVault): boolean => {
  if (!turnOffGeminiKey(vault)) return false
  try {
    const item = vault && storedKey(vault)
    if (!item) return true
    const others = otherFields(item)
    if (others.length === 0) return vault.remove(item.id)
    vault.put({ ...idAndNote(item), name: ITEM, kind: 'token', fields: others })
    return true
  } catch {
    return false
  }
}

/**
 * Turns the key on from the AI picker. A pasted key is also stored for pictures, speech and opinions. `why` is the
 * result of `turnOnGeminiKey`, so null means success.
 */
export const pickerGeminiKey = async (
  { vault, keychain }: Pick<GeminiKeyDeps, 'vault' | 'keychain'>,
  pasted?: string,
): Promise<{ why: 'need' | string | null; note?: string }> => {
  await vault?.ready?.()
  const why = turnOnGeminiKey(vault, pasted)
  if (why !== null || pasted === undefined) return { why }
  const saved = await keychain.save(bareKey(pasted))
  return saved.ok ? { why } : { why, note: GEMINI_KEY_COPY.keychainFailed(saved.message) }
}

/** Stores the key for everything that uses Gemini. */
export const saveGeminiKey = async (deps: GeminiKeyDeps, key: string): Promise<KeyAnswer> => {
  const given = bareKey(key)
  if (given !== '' && !geminiKeyOk(given)) return { ok: false, message: PROVIDER_COPY.geminiBadKey }
  const saved = await deps.keychain.save(given)
  if (!saved.ok || deps.envKey()) return saved
  await deps.vault?.ready?.()
  const why = turnOnGeminiKey(deps.vault, given)
  await deps.changed()
  return why === null
    ? { ok: true, message: GEMINI_KEY_COPY.savedBoth }
    : { ok: false, message: GEMINI_KEY_COPY.chatNotOn(why) }
}

/**
 * Deletes the stored key. While the environment has one too, the vault's stays: Gemini conversations do not use it
 * then.
 */
export const clearGeminiKey = async (deps: GeminiKeyDeps): Promise<KeyAnswer> => {
  const cleared = await deps.keychain.clear()
  if (!cleared.ok || deps.envKey()) return cleared
  const forgotten = forgetGeminiKey(deps.vault)
  await deps.changed()
  return forgotten
    ? { ok: true, message: GEMINI_KEY_COPY.clearedBoth }
    : { ok: false, message: GEMINI_KEY_COPY.chatNotCleared }
}

import type { SecretInput } from './secret-input'
import type { FilledFields } from './secret-request'
import type { VaultItemView, VaultListing } from './vault-item'

/** The person's own use of the vault. No answer holds a secret value. */
export interface VaultStoreMethods {
  'vault.list': (p: object) => VaultListing
  'vault.put': (p: { secret: SecretInput }) => { secret: VaultItemView }
  'vault.remove': (p: { id: string }) => { ok: boolean }
  /** Takes a site off the never-save list. */
  'vault.askAgain': (p: { origin: string }) => { ok: boolean }
  'vault.revokeGrant': (p: { id: string; grant: string }) => { ok: boolean }
  /** Puts a text value on this PC's clipboard for 30 seconds. */
  'vault.copy': (p: { id: string; field: string }) => { ok: boolean }
}

/** The methods behind the card that asks the person for a new secret. */
export interface VaultMethods {
  /** Stores what the person typed; what they left out comes from the browser. */
  'vault.answerRequest': (p: { id: string; values: Record<string, string> }) => { ok: true }
  'vault.requestFilled': (p: { id: string }) => FilledFields
}

export interface VaultEvents {
  'vault.changed': object
  'vault.requestFilled': { id: string } & FilledFields
}

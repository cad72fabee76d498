import type { SecretInput } from './secret-input'
import type { FilledFields } from './secret-request'
import type { VaultItemView, VaultListing } from './vault-item'

/** The methods for the person's own vault screen. No result contains a secret value. */
export interface VaultStoreMethods {
  'vault.list': (p: object) => VaultListing
  'vault.put': (p: { secret: SecretInput }) => { secret: VaultItemView }
  'vault.remove': (p: { id: string }) => { ok: boolean }
  /** Removes a site from the never-save list. */
  'vault.askAgain': (p: { origin: string }) => { ok: boolean }
  'vault.revokeGrant': (p: { id: string; grant: string }) => { ok: boolean }
  /** Copies a text value to this PC's clipboard for 30 seconds. */
  'vault.copy': (p: { id: string; field: string }) => { ok: boolean }
}

/** The methods for the card that asks the person for a new secret. */
export interface VaultMethods {
  /**
   * Stores the values that the person typed on the card. A field left empty gets the value that the browser has read
   * from a page for it.
   */
  'vault.answerRequest': (p: { id: string; values: Record<string, string> }) => { ok: true }
  'vault.requestFilled': (p: { id: string }) => FilledFields
}

export interface VaultEvents {
  'vault.changed': object
  'vault.requestFilled': { id: string } & FilledFields
}

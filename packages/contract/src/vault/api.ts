import type { FilledFields } from './secret-request'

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

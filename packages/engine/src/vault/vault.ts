import type { VaultGate } from '../approvals'
import type { LoginFill, NewPasswordFill } from './browser/browser-fills'
import type { RequestFillAnswer } from './requests/secret-requests'
import type { VaultCapture } from './vault-capture'
import type { VaultStore } from './vault-store'

/** For the browser's fill tools, after the permission check has allowed their call. */
export interface VaultBrowser {
  /** Takes the decision about a login's field; null when there is none, or it no longer fits. */
  vaultLogin(sessionKey: string, name: string, field: string): LoginFill | null
  /** Takes the decision about a new login; null when there is none. */
  vaultNewPassword(sessionKey: string, username: string, name?: string): NewPasswordFill | null
  /** Hands a value from a page to the card on which the agent asked for it. */
  vaultRequestFill(sessionKey: string, field: string, value: string, origin: string): RequestFillAnswer
  /** The text with a marker in place of each stored value. */
  vaultHideValues(text: string): Promise<string>
}

/** What the rest of the engine has of the vault. */
export interface Vault {
  store: VaultStore
  gate: VaultGate
  browser: VaultBrowser
  capture: VaultCapture | null
  /** To be called after anyone else has stored or removed a value. */
  valuesChanged(): void
}

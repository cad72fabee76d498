import type { VaultGate } from '../approvals'
import type { LoginFill, NewPasswordFill } from './browser/browser-fills'
import type { RequestFillAnswer } from './requests/secret-requests'
import type { VaultCapture } from './vault-capture'
import type { VaultStore } from './vault-store'

/** What the browser's fill tools need, after the permission check has allowed their call. */
export interface VaultBrowser {
  /** Uses up the vault gate's permission to fill in a login's field. Null if there is none or it no longer fits. */
  vaultLogin(sessionKey: string, name: string, field: string): LoginFill | null
  /** Uses up the vault gate's permission to fill in a new login. Null if there is none. */
  vaultNewPassword(sessionKey: string, username: string, name?: string): NewPasswordFill | null
  /** Passes a value from a page to the card on which the agent asked for it. */
  vaultRequestFill(sessionKey: string, field: string, value: string, origin: string): RequestFillAnswer
  /** Replaces each stored value in the text by a marker. */
  vaultHideValues(text: string): Promise<string>
}

/** What the vault offers to the rest of the engine. */
export interface Vault {
  store: VaultStore
  gate: VaultGate
  browser: VaultBrowser
  capture: VaultCapture | null
  /** Call this after changing a secret through `store`, so that the scanners look for the new value. */
  valuesChanged(): void
}

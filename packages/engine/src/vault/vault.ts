import type { VaultCapture } from './vault-capture'
import type { VaultStore } from './vault-store'

/** What the rest of the engine has of the vault. */
export interface Vault {
  store: VaultStore
  capture: VaultCapture | null
  /** To be called after anyone else has stored or removed a value. */
  valuesChanged(): void
}

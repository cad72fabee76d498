import { failureText } from '../core'
import type { Capture, CaptureOffer } from './login-operations'
import type { VaultStore } from './vault-store'

/** What the application's browser needs to offer to save a sign-in. These functions never throw. */
export interface VaultCapture {
  wanted(origin: string): boolean
  check(origin: string, username: string, password: string): CaptureOffer | null
  save(capture: Capture): { ok: true } | { ok: false; why: string }
  /** Adds the site to the never-save list. Returns whether it is on the list now. */
  never(origin: string): boolean
}

export const vaultCapture = (
  store: VaultStore,
  { valuesChanged, changed }: { valuesChanged(): void; changed(): void },
): VaultCapture => ({
  wanted: store.captureWanted,
  check: store.captureCheck,
  save(capture) {
    try {
      store.saveCaptured(capture)
    } catch (error) {
      return { ok: false, why: failureText(error) }
    }
    valuesChanged()
    return { ok: true }
  },
  never(origin) {
    try {
      const listed = store.neverSave(origin)
      if (listed) changed()
      return listed
    } catch {
      return false // the vault cannot be written
    }
  },
})

/*
 * Declares the calls that report the providers' states and log in to or out of one, where a login
 * may carry a key.
 */
import type { ProviderId, ProviderState } from '../agents/provider'

export interface ProviderMethods {
  'providers.status': (p: { refresh?: boolean }) => { providers: ProviderState[] }
  'providers.login': (p: { provider: ProviderId; key?: string }) => {
    ok: boolean
    message: string
    /** The person has to give a key first. */
    needKey?: true
  }
  'providers.logout': (p: { provider: ProviderId }) => { ok: boolean; message: string }
}

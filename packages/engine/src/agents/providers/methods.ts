/*
 * Answers the app's requests to show, turn on and turn off AI providers. Turning Gemini on or off
 * changes the grant in the vault, reports that through `vaultChanged`, and then has all providers
 * checked again before answering. A key from the environment takes precedence, so the vault is
 * left alone while there is one.
 */
import type { ProviderMethods } from '@pelmoria/contract'
import type { Handlers } from '../../core'
import { type GeminiKeyDeps, type KeyAnswer, pickerGeminiKey, turnOffGeminiKey } from './gemini-key'
import { checkProviderId } from './provider-id'
import type { ProviderStatus } from './provider-status'
import { PROVIDER_COPY } from './texts'

interface ProviderMethodDeps {
  status: ProviderStatus
  geminiKey: Pick<GeminiKeyDeps, 'vault' | 'keychain' | 'envKey'>
  /** The address of Google's page for creating Gemini keys. */
  geminiKeyPage: string
  vaultChanged(): void
  startCodexLogin(): Promise<KeyAnswer>
}

export const providerMethods = ({
  status,
  geminiKey,
  geminiKeyPage,
  vaultChanged,
  startCodexLogin,
}: ProviderMethodDeps): Handlers<ProviderMethods> => {
  const recheckProviders = async () => {
    // Without this, `all` could return a result from before the change.
    status.forget()
    await status.all()
  }

  const turnOnGemini = async (pasted?: string) => {
    if (geminiKey.envKey()) return { ok: true, message: PROVIDER_COPY.geminiKeyFromEnv }
    const { why, note } = await pickerGeminiKey(geminiKey, pasted)
    // Reported even on failure, because a pasted key may already be stored when granting it fails.
    vaultChanged()
    if (why === 'need') {
      return { ok: false, message: PROVIDER_COPY.geminiNeedKey(geminiKeyPage), needKey: true } as const
    }
    if (why !== null) return { ok: false, message: why }
    await recheckProviders()
    return { ok: true, message: [PROVIDER_COPY.geminiKeyOn, note].filter(Boolean).join('\n') }
  }

  return {
    'providers.status': async ({ refresh }) => ({ providers: await status.all(refresh === true) }),
    'providers.login': async ({ provider, key }) => {
      checkProviderId(provider)
      if (provider === 'claude') return { ok: false, message: PROVIDER_COPY.notYet }
      if (provider === 'codex') return startCodexLogin()
      // Without a pasted key, the one already stored in the vault is granted. If there is none,
      // the answer has `needKey`.
      return turnOnGemini(typeof key === 'string' ? key : undefined)
    },
    'providers.logout': async ({ provider }) => {
      checkProviderId(provider)
      if (provider !== 'gemini') return { ok: false, message: PROVIDER_COPY.notYet }
      if (geminiKey.envKey()) return { ok: false, message: PROVIDER_COPY.geminiKeyFromEnv }
      // This revokes the grant but leaves the key in the vault, so a later login works without
      // pasting it again.
      if (!turnOffGeminiKey(geminiKey.vault)) return { ok: false, message: PROVIDER_COPY.geminiVaultClosed }
      vaultChanged()
      await recheckProviders()
      return { ok: true, message: PROVIDER_COPY.geminiKeyOff }
    },
  }
}

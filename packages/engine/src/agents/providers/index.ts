export {
  clearGeminiKey,
  type GeminiKeyDeps,
  geminiKeyFromEnv,
  geminiVaultKey,
  type KeyVault,
  saveGeminiKey,
} from './gemini-key'
export { type GeminiLaunch, geminiLaunch } from './gemini-launch'
export { geminiProbe } from './gemini-probe'
export { providerMethods } from './methods'
export { checkProviderId } from './provider-id'
export { type ProviderStatus, providerStatus } from './provider-status'
export { GEMINI_COPY, PROVIDER_COPY } from './texts'

import path from 'node:path'
import {
  chooseGeminiLaunch,
  clearGeminiKey,
  type GeminiKeyDeps,
  geminiKeyFromEnv,
  geminiProbe,
  geminiVaultKey,
  type KeyVault,
  probeCodex,
  providerMethods,
  providerStatus,
  saveGeminiKey,
  startCodexLogin,
} from '../../agents'
import type { EngineCore } from '../engine-core'
import type { Network } from '../network'
import type { Approvals } from './approvals'
import type { Upkeep } from './upkeep'

interface ProviderNeeds {
  approvals: Approvals
  network: Network
  upkeep: Upkeep
  /** The secret vault; there is none yet. */
  vault?: KeyVault
}

export type Providers = ReturnType<typeof createProviders>

/** Which AI can be used on this PC, and how the person signs in to each. */
export const createProviders = (
  { clock, emit, dataDir, world }: EngineCore,
  { approvals, network, upkeep, vault }: ProviderNeeds,
) => {
  const { teamGate } = network
  const gemini = geminiProbe({
    launch: () => {
      const unasked = approvals.settings.mode() === 'all'
      const launch = chooseGeminiLaunch(undefined, unasked, world.agyLaunch, world.geminiLaunch)
      return launch === 'agy-gated' ? 'not-installed' : launch
    },
    apiKey: () => (geminiKeyFromEnv() ? null : geminiVaultKey(vault)),
    daemon: (env) => teamGate(env, { agent: 'gemini' }),
    api: world.geminiApi,
    dir: path.join(dataDir, 'gemini-probe'),
  })
  const codex = (stopped: AbortSignal) => probeCodex({ launch: world.codexLaunch, daemon: teamGate }, stopped)
  const probes = { codex, gemini }
  const status = providerStatus({ clock, probe: (id, stopped) => probes[id](stopped) })
  const vaultChanged = () => emit({ type: 'vault.changed' })
  const geminiKey: GeminiKeyDeps = {
    vault,
    keychain: upkeep.geminiKeychain,
    envKey: geminiKeyFromEnv,
    async changed() {
      vaultChanged()
      status.forget()
      await status.all(true).catch(() => {}) // Whoever looks next asks again.
    },
  }
  return {
    status,
    saveGeminiKey: (key: string) => saveGeminiKey(geminiKey, key),
    clearGeminiKey: () => clearGeminiKey(geminiKey),
    methods: [
      providerMethods({
        status,
        geminiKey,
        geminiKeyPage: world.geminiKeyPage,
        vaultChanged,
        startCodexLogin: () => startCodexLogin(world.codexLaunch()),
      }),
    ],
    stop: () => status.stop(),
  }
}

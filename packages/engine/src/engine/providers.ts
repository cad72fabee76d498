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
} from '../agents'
import type { EngineCore } from './engine-core'
import type { EngineWorld } from './engine-world'
import type { TeamGate } from './team-gate'

interface ProvidersDeps {
  core: EngineCore
  world: EngineWorld
  dataDir: string
  /** Whether the person's own turns ask nothing now. */
  actsUnasked(): boolean
  teamGate: TeamGate
  /** Where the Gemini key is kept for pictures, speech and opinions. */
  keychain: GeminiKeyDeps['keychain']
  /** The secret vault; there is none yet. */
  vault?: KeyVault
}

/** Which AI can be used on this PC, and how the person signs in to each. */
export const createProviders = ({
  core: { clock, emit },
  world,
  dataDir,
  actsUnasked,
  teamGate,
  keychain,
  vault,
}: ProvidersDeps) => {
  const gemini = geminiProbe({
    launch: () => {
      const launch = chooseGeminiLaunch(undefined, actsUnasked(), world.agyLaunch, world.geminiLaunch)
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
    keychain,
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
    methods: providerMethods({
      status,
      geminiKey,
      geminiKeyPage: world.geminiKeyPage,
      vaultChanged,
      startCodexLogin: () => startCodexLogin(world.codexLaunch()),
    }),
  }
}

/*
 * Finds out which AIs work on this PC and manages the Gemini key. One probe for Codex and one for
 * Gemini feed a shared `status`, and both are given `teamGate`. Whatever can change the result has
 * to renew that status: a changed key causes a new check, and a Codex sign-in makes it forget its
 * results.
 */
import path from 'node:path'
import type { Outcome } from '@pelmoria/contract'
import {
  chooseGeminiLaunch,
  clearGeminiKey,
  type GeminiKeyDeps,
  geminiKeyFromEnv,
  geminiProbe,
  geminiVaultKey,
  type ProviderStatus,
  probeCodex,
  providerMethods,
  providerStatus,
  saveGeminiKey,
  startCodexLogin,
} from '../../agents'
import type { Area } from '../../area'
import type { Core } from '../../core'
import type { TeamGate } from '../../network'
import type { Vault } from '../../vault'
import type { BaseNeeds } from './base-needs'

interface ProviderNeeds extends BaseNeeds {
  teamGate: TeamGate
  vault: Pick<Vault, 'store' | 'valuesChanged'>
}

/** Which AIs can be used on this PC, and how the person signs in to each. */
export interface Providers {
  status: ProviderStatus
  saveGeminiKey(key: string): Promise<Outcome>
  clearGeminiKey(): Promise<Outcome>
}

export const createProviders = (
  { clock, dataDir, emit }: Core,
  { world, stores, teamGate, vault }: ProviderNeeds,
) => {
  const { approvalSettings, harness } = stores
  const gemini = geminiProbe({
    launch: () => {
      // Read at each launch, so a change of the approval mode counts from the next probe on.
      const unasked = approvalSettings.mode() === 'all'
      const launch = chooseGeminiLaunch(undefined, unasked, world.agyLaunch, world.geminiLaunch)
      return launch === 'agy-gated' ? 'not-installed' : launch
    },
    // A key in the environment comes first: the probe then gets null and the vault is not read.
    apiKey: () => (geminiKeyFromEnv() ? null : geminiVaultKey(vault.store)),
    daemon: (env) => teamGate(env, { agent: 'gemini' }),
    api: world.geminiApi,
    dir: path.join(dataDir, 'gemini-probe'),
    start: world.geminiSpawn,
  })
  const codex = (stopped: AbortSignal) =>
    probeCodex({ launch: world.codexLaunch, daemon: teamGate, start: world.codexSpawn }, stopped)
  const probes = { codex, gemini }
  // `world.providers` replaces the probes as a whole. Otherwise the id selects the probe, and the
  // signal lets `status` end it early.
  const status = world.providers ?? providerStatus({ clock, probe: (id, stopped) => probes[id](stopped) })
  const geminiKey: GeminiKeyDeps = {
    vault: vault.store,
    keychain: {
      save: (key) => harness.gemini.setGeminiKey(key),
      clear: () => harness.gemini.clearGeminiKey(),
    },
    envKey: geminiKeyFromEnv,
    async changed() {
      vault.valuesChanged()
      await status.all(true).catch(() => {}) // if this fails, the next caller of `all` checks again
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
        vaultChanged: vault.valuesChanged,
        startCodexLogin: () =>
          startCodexLogin(world.codexLaunch(), () => {
            // Forget first, then emit: a listener that asks for the status at once must not get
            // the old result.
            status.forget()
            emit({ type: 'harness.changed' })
          }),
      }),
    ],
    stop: () => status.stop(),
  } satisfies Area & Providers
}

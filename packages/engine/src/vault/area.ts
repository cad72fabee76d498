import type { ApprovalStore, SecretPaths } from '../approvals'
import type { Area } from '../area'
import { bounded, type Core } from '../core'
import { isOwn } from '../tool-servers'
import { vaultForAgents } from './for-agents'
import { vaultMethods } from './methods'
import { ScannerCache } from './scan/scanner-cache'
import type { VaultDeps } from './sealer'
import { VAULT_SERVER } from './tools/vault-server'
import type { Vault } from './vault'
import { vaultCapture } from './vault-capture'
import { vaultFolder } from './vault-files'
import { createVaultStore } from './vault-store'

/** How long the start waits for the person to unlock the keychain. */
const KEYCHAIN_WAIT_MS = 3_000

interface VaultNeeds {
  /** If missing, the vault is unavailable. */
  deps?: VaultDeps
  approvals: ApprovalStore
  secrets: Pick<SecretPaths, 'addVaultHome'>
  /** Clears the cached list of usable AIs: it depends on the vault's key for Gemini. */
  forgetProviders(): void
}

/** The person's logins and tokens, which agents may use and never see. */
export const vaultArea = (core: Core, { deps, approvals, secrets, forgetProviders }: VaultNeeds) => {
  const { emit, log, clock } = core
  secrets.addVaultHome(vaultFolder(core.dataDir))
  const store = createVaultStore({ ...core, sealer: deps?.sealer })
  store.cleanTmp()
  const scanners = new ScannerCache(store, clock)
  let stopped = false

  const changed = () => emit({ type: 'vault.changed' })
  /** Also clears the cached list of usable AIs: it depends on the vault's key for Gemini. */
  const grantsChanged = () => {
    changed()
    forgetProviders()
  }
  const valuesChanged = () => {
    scanners.invalidate()
    if (!stopped) scanners.prepare()
    grantsChanged()
  }
  /** The vault was found open, so the scanners may read it again at once. */
  const opened = () => scanners.endBackOff()
  const agents = vaultForAgents({ ...core, store, scanners, approvals, valuesChanged })

  // Open the vault now, since even the first tool call is searched for stored secrets. Without a stored vault, do not
  // touch the keychain.
  const unlocking = store.hasKey() ? deps?.sealer.ready?.().then(valuesChanged) : undefined

  return {
    store,
    gate: agents.gate,
    browser: agents.browser,
    capture: deps ? vaultCapture(store, { valuesChanged, changed }) : null,
    valuesChanged,
    methods: [
      vaultMethods({ store, log, copy: deps?.copy, opened, valuesChanged, grantsChanged, changed }),
      agents.methods,
    ],
    toolServers: [{ ...VAULT_SERVER, available: (kind) => !!deps && isOwn(kind), server: agents.server }],
    onEvent: agents.onEvent,
    // If the keychain takes longer to answer, the engine starts all the same. The vault stays closed until then.
    start: () => unlocking && bounded(unlocking, { ms: KEYCHAIN_WAIT_MS, clock }).catch(() => {}),
    stop: () => {
      stopped = true // the keychain may still answer later
      scanners.stop()
      return agents.stop()
    },
  } satisfies Area & Vault
}

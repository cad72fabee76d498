import type { VaultMethods } from '@pelmoria/contract'
import type { ApprovalStore } from '../approvals'
import type { Core, EventListener, Handlers } from '../core'
import { browserFills } from './browser/browser-fills'
import { GrantOffers } from './gate/grant-offers'
import { VaultDecisions } from './gate/vault-decisions'
import { vaultGate } from './gate/vault-gate'
import { SecretRequests } from './requests/secret-requests'
import type { ScannerCache } from './scan/scanner-cache'
import { type RunCaller, SecretRuns } from './tools/secret-runs'
import { vaultMcpFor } from './tools/vault-server'
import type { VaultBrowser } from './vault'
import type { VaultStore } from './vault-store'

interface AgentNeeds extends Pick<Core, 'clock' | 'emit' | 'log'> {
  store: VaultStore
  scanners: ScannerCache
  approvals: ApprovalStore
  /** Called after a value was stored. */
  valuesChanged(): void
}

/**
 * The agents' side of the vault. The gate stores a decision, and then a tool of the vault or the browser acts on it.
 */
export const vaultForAgents = (needs: AgentNeeds) => {
  const { store, scanners, emit } = needs
  const decisions = new VaultDecisions()
  const offers = new GrantOffers(store, () => {
    scanners.endBackOff()
    emit({ type: 'vault.changed' })
  })
  const requests = new SecretRequests(needs)
  const runs = new SecretRuns({ ...needs, takeRun: (sessionKey, key) => decisions.takeRun(sessionKey, key) })

  const browser: VaultBrowser = {
    ...browserFills({ ...needs, decisions }),
    vaultRequestFill: (sessionKey, field, value, origin) => requests.fill(sessionKey, field, value, origin),
    vaultHideValues: async (text) => (await scanners.readyScanner()).redact(text).text,
  }
  const methods: Handlers<VaultMethods> = {
    'vault.answerRequest': async ({ id, values }) => {
      await store.ready() // the card may be from before the last restart
      requests.answer(id, values)
      return { ok: true }
    },
    'vault.requestFilled': ({ id }) => requests.fillsView(id),
  }
  const onEvent: EventListener = (event) => {
    if (event.type !== 'approval.decided') return
    offers.close(event.approval.id, false) // drops the offer of a card that was closed without an answer
    requests.prune()
  }
  return {
    gate: vaultGate({ store, scanners, decisions, offers }),
    server: (conversation: RunCaller) => vaultMcpFor(store, runs, conversation),
    browser,
    methods,
    onEvent,
    stop: () => runs.stop(),
  }
}

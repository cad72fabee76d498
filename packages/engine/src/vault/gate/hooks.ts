/*
 * Connects the permission check to the parts of the vault. Card hooks turn a call into text or a
 * refusal, the scanner hooks search text for stored values, and the allow hooks record a decision
 * under a key, which a tool of the vault or the browser later takes.
 */
import type { VaultHooks } from '../../approvals'
import { itemNames } from '../run/run-input'
import { runUseFor } from '../run-use'
import type { ScannerCache } from '../scan/scanner-cache'
import type { VaultStore } from '../vault-store'
import { vaultFillCard, vaultNewPasswordCard, vaultRequestCard, vaultRunCard } from './cards'
import type { GrantOffers } from './grant-offers'
import type { VaultDecisions } from './vault-decisions'

interface GateParts {
  store: VaultStore
  scanners: ScannerCache
  decisions: VaultDecisions
  offers: GrantOffers
}

/** The vault as the permission check sees it. */
export const vaultHooks = ({ store, scanners, decisions, offers }: GateParts): VaultHooks => ({
  ready: store.ready,
  // The scanner is fetched anew on each call, so a scanner that was invalidated after a value
  // changed is not held on to here.
  reading: () => scanners.vaultScanner().building(),
  leak: (text) => scanners.vaultScanner().find(text),

  runCard: (input, cwd) => vaultRunCard(store, input, cwd),
  fillCard: (input, origin) => vaultFillCard(store, input, origin),
  newPasswordCard: (input, origin) => vaultNewPasswordCard(store, input, origin),
  requestCard: (input) => vaultRequestCard(store, input),

  // Adds the names of the vault items behind the env entries. A result without a use is passed on
  // unchanged.
  async runUse(input, cwd) {
    const found = await runUseFor(input, cwd)
    return 'use' in found ? { ...found, names: itemNames(found.use.env) } : found
  },
  runGrants: store.runGrants,
  fillGrant: store.fillGrant,

  allowRun: (key, input, decision) => decisions.allowRun(key, input, decision),
  allowFill: (key, decision) => decisions.allowFill(key, decision),
  allowNewPassword: (key, decision) => decisions.allowNewPassword(key, decision),

  offerRun: (id, offer) => offers.offerRun(id, offer),
  offerFill: (id, offer) => offers.offerFill(id, offer),
  settleOffer: (id, accepted) => offers.settle(id, accepted),
})

/*
 * Answers each tool call that touches the vault with allow or deny, and leaves a decision behind
 * for the tool that will act on it. `vaultDecision` first rejects calls by conversation, caller
 * and stop signal, then hands over to one function per tool. Those build a card, which may itself
 * be a refusal, and then allow the call through a grant, through the person's own turn, or through
 * `askPerson`. The decision must be stored before the allow is returned, because the tool looks it
 * up as soon as it runs. An offer made with a card is kept under the approval's id until
 * `closeOffer` settles it.
 */
import type { ToolDecision } from '../../agents'
import {
  BROWSER_FILLS,
  followsOthers,
  NETWORK,
  REFUSALS,
  SECRET_LIST,
  SECRET_REQUEST,
  SECRET_RUN,
  type VaultCall,
  type VaultGate,
} from '../../approvals'
import { itemNames } from '../run/run-input'
import { runUseFor } from '../run-use'
import type { ScannerCache } from '../scan/scanner-cache'
import type { VaultStore } from '../vault-store'
import { vaultFillCard, vaultNewPasswordCard, vaultRequestCard, vaultRunCard } from './cards'
import type { GrantOffers } from './grant-offers'
import { GATE_COPY } from './texts'
import type { VaultDecisions } from './vault-decisions'

interface GateParts {
  store: VaultStore
  scanners: ScannerCache
  decisions: VaultDecisions
  offers: GrantOffers
}

const ALLOW: ToolDecision = { behavior: 'allow' }
const NO_TOOL: ToolDecision = { behavior: 'deny', message: REFUSALS.noVaultTool }

export const vaultGate = (parts: GateParts): VaultGate => ({
  decide: (call) => vaultDecision(call, parts),
  preparing: () => parts.scanners.vaultScanner().whenSearchable(),
  leak: (text) => parts.scanners.vaultScanner().find(text),
  closeOffer: (id, accepted) => parts.offers.close(id, accepted),
})

/** Decides about one call that uses stored secrets. No agent ever sees their values. */
const vaultDecision = async (call: VaultCall, parts: GateParts): Promise<ToolDecision> => {
  const { tool, helper, caller } = call
  const { kind } = call.conversation
  // These two refusals come before the store is made ready, so a call from the wrong place does
  // not cause the keychain to be unlocked.
  if (kind !== 'zun' && kind !== 'project') return refuse(call, 'not-here', GATE_COPY.notHere)
  if (caller === NETWORK) return refuse(call, 'network-origin', GATE_COPY.network)
  await parts.store.ready() // Unlock the keychain first: until then the vault cannot be opened.
  // Store no decision for a stopped call: its tool never runs, so nothing would remove the decision.
  if (call.signal?.aborted) return refuse(call, 'declined', REFUSALS.stopped)
  switch (tool) {
    case SECRET_LIST:
      return ALLOW
    case BROWSER_FILLS.request:
      return helper ? NO_TOOL : ALLOW
    case BROWSER_FILLS.secret:
      return fillDecision(call, parts)
    case SECRET_RUN:
      return runDecision(call, parts)
    case BROWSER_FILLS.newPassword:
      return newPasswordDecision(call, parts)
    case SECRET_REQUEST:
      return requestDecision(call, parts)
    default:
      return NO_TOOL
  }
}

const fillDecision = async (
  call: VaultCall,
  { store, decisions, offers }: GateParts,
): Promise<ToolDecision> => {
  const { tool, helper, ownTurn, conversation } = call
  const card = vaultFillCard(store, call.input, call.pageOrigin)
  if ('refuse' in card) return refuse(call, 'no-secret', card.refuse)

  // The summary is for the card alone; the remaining fields become the stored decision, so what is
  // filled in matches what was shown.
  const { summary, ...fill } = card
  const { name, field, origin } = fill
  const allow = (how: 'auto' | 'card') => decisions.allowFill(conversation.key, { ...fill, how })
  // Always ask for a one-time code, and for a call from one of our own tool servers.
  if (helper || field === 'totp') return askPerson(call, summary, () => allow('card'))

  // Grants are checked before the person's own turn. A granted fill is therefore recorded with its
  // `grantId` and can be counted, even where it would have been allowed anyway.
  const grant = store.fillGrant(name, origin, field)
  if (grant) {
    decisions.allowFill(conversation.key, { ...fill, how: 'grant', grantId: grant.id })
    conversation.log('secret.grant-used', { tool, grant: grant.id })
    return ALLOW
  }
  if (ownTurn) {
    allow('auto')
    conversation.log('secret.fill-auto', { tool, origin })
    return ALLOW
  }
  return askPerson(call, summary, () => allow('card'), {
    grantOffer: GATE_COPY.offerFill(origin, field),
    // Runs with the approval's id. It holds back the use to be granted, limited to this site and
    // this one field, until that approval is closed.
    created: (id) => offers.add(id, { names: [name], use: { kind: 'fill', origin, fields: [field] } }),
  })
}

const runDecision = async (
  call: VaultCall,
  { store, decisions, offers }: GateParts,
): Promise<ToolDecision> => {
  const { tool, input, helper, caller, conversation } = call
  const { key, cwd } = conversation
  const card = vaultRunCard(store, input, cwd)
  if ('refuse' in card) return refuse(call, 'no-secret', card.refuse)

  const found = await runUseFor(input, cwd)
  // The call may have been stopped while the script was being examined, so the signal is checked
  // again before anything is stored or asked.
  if (call.signal?.aborted) return refuse(call, 'declined', REFUSALS.stopped)
  const allow = () => decisions.allowRun(key, input, { how: 'card', place: card.place })
  const target = JSON.stringify(card.place)
  // Without an exact use there is nothing a grant could be matched against, so the card explains
  // why and makes no offer.
  if ('why' in found) return askPerson(call, `${card.summary}\n${found.why}`, allow, { target })
  // Such calls skip the grant lookup below: an existing grant does not apply to them, and their
  // card offers none.
  if (helper || followsOthers(caller)) return askPerson(call, card.summary, allow, { target })

  const { use } = found
  const names = itemNames(use.env)
  // This is null unless every named item has a grant for this exact use. With `api.TOKEN` and
  // `shop.password`, a grant on `api` alone still leads to a card.
  const grants = store.runGrants(names, use)
  if (grants) {
    decisions.allowRun(key, input, { how: 'grant', use, grants })
    conversation.log('secret.grant-used', { tool, grants: grants.map(({ id }) => id) })
    return ALLOW
  }
  return askPerson(call, `${card.summary}\n${GATE_COPY.runUnpinned}`, allow, {
    target,
    grantOffer: GATE_COPY.offerRun,
    created: (id) => offers.add(id, { names, use }),
  })
}

const newPasswordDecision = async (
  call: VaultCall,
  { store, decisions }: GateParts,
): Promise<ToolDecision> => {
  const card = vaultNewPasswordCard(store, call.input, call.pageOrigin)
  if ('refuse' in card) return refuse(call, 'no-secret', card.refuse)
  const { summary, ...login } = card
  return askPerson(call, summary, () => decisions.allowNewPassword(call.conversation.key, login))
}

/** The person types the values into the card, and answering it stores them. So there is no decision to store here. */
const requestDecision = async (call: VaultCall, { store }: GateParts): Promise<ToolDecision> => {
  const card = vaultRequestCard(store, call.input)
  if ('refuse' in card) return refuse(call, 'no-secret', card.refuse)
  return askPerson(call, card.summary, () => {}, { noEdit: true })
}

/**
 * Shows a card and turns its outcome into an answer. `allow` stores the decision and runs on
 * approval alone, so a declined, edited or unanswered card leaves nothing for the tool to take.
 */
const askPerson = async (
  call: VaultCall,
  summary: string,
  allow: () => void,
  options?: Parameters<VaultCall['ask']>[1],
): Promise<ToolDecision> => {
  const { status } = await call.ask(summary, options)
  switch (status) {
    case 'approved':
      allow()
      return ALLOW
    case 'edited':
      return refuse(call, 'edit', GATE_COPY.noEdit)
    case 'declined':
      return refuse(call, 'declined', REFUSALS.declined)
    case 'pending':
      return refuse(call, 'unanswered', REFUSALS.unanswered)
    // Any other status counts as a stopped call, so a status added later is denied by default.
    default:
      return refuse(call, 'declined', REFUSALS.stopped)
  }
}

/**
 * The short reason goes to the conversation's log, while the message is returned with the denial.
 */
const refuse = ({ tool, conversation }: VaultCall, reason: string, message: string): ToolDecision => {
  conversation.log('secret.denied', { reason, tool })
  return { behavior: 'deny', message }
}

import type { Approval } from '@pelmoria/contract'
import type { ToolDecision } from '../../agents'
import type { CheckedConversation } from '../check/checked-conversation'
import { REFUSALS } from '../check/permission-texts'
import { textField } from '../check/tool-input'
import { followsOthers, type TurnOrigin } from '../turn-origin'
import { VAULT_COPY } from './texts'
import type { VaultHooks } from './vault-hooks'
import { BROWSER_FILLS, SECRET_LIST, SECRET_REQUEST, SECRET_RUN } from './vault-tools'

interface VaultCall {
  tool: string
  input: unknown
  signal?: AbortSignal
  /** It comes from one of the app's own tool servers: nothing but a card of its own covers it. */
  helper?: true
  /** Whom it acts for, with all background work counted in. */
  caller: TurnOrigin
  /** The person's own message is being worked on, and nothing else is. */
  ownTurn: boolean
  /** Origin of the page that the agent works on. */
  front: string | null
}

export interface CardOptions {
  noEdit?: true
  /** Without the choice to allow such commands always. */
  noRule?: boolean
  /** The standing grant that the card offers, in words. */
  grantOffer?: string
  /** What the call would act on now, where the card does not tell all of it. A late yes holds for nothing else. */
  target?: string
  /** Runs before anybody hears of the card. */
  created?(approvalId: string): void
}

interface VaultCheck {
  conversation: Pick<CheckedConversation, 'key' | 'kind' | 'cwd' | 'log'>
  /** Absent while this PC has no vault. */
  vault?: VaultHooks
  /** Puts a card to the person and waits until it is settled. */
  ask(summary: string, options?: CardOptions): Promise<Pick<Approval, 'status'>>
}

type Check = VaultCheck & { vault: VaultHooks }

const ALLOW: ToolDecision = { behavior: 'allow' }
const NO_TOOL: ToolDecision = { behavior: 'deny', message: VAULT_COPY.noTool }

/** Decides about one call that touches stored secrets, whose values no agent ever sees. */
export const vaultDecision = async (call: VaultCall, check: VaultCheck): Promise<ToolDecision> => {
  const { tool, helper, caller } = call
  const { kind } = check.conversation
  if (kind !== 'zun' && kind !== 'project') return refuse(call, check, 'not-here', VAULT_COPY.notHere)
  if (caller === true) return refuse(call, check, 'network-origin', VAULT_COPY.network)
  const { vault } = check
  await vault?.ready()
  // No tool would take the decision about a call that was stopped meanwhile.
  if (call.signal?.aborted) return refuse(call, check, 'declined', REFUSALS.stopped)
  if (tool === SECRET_LIST) return ALLOW
  if (tool === BROWSER_FILLS.request) return helper ? NO_TOOL : ALLOW

  if (!vault) return NO_TOOL
  const open = { ...check, vault }
  switch (tool) {
    case BROWSER_FILLS.secret:
      return fillDecision(call, open)
    case SECRET_RUN:
      return runDecision(call, open)
    case BROWSER_FILLS.newPassword:
      return newPasswordDecision(call, open)
    case SECRET_REQUEST:
      return requestDecision(call, open)
    default:
      return NO_TOOL
  }
}

const fillDecision = async (call: VaultCall, check: Check): Promise<ToolDecision> => {
  const { tool, input, helper, ownTurn, front: origin } = call
  const { vault, conversation } = check
  const card = vault.fillCard(input, origin)
  if ('refuse' in card) return refuse(call, check, 'no-secret', card.refuse)
  if (origin === null) return NO_TOOL // The vault refuses a fill without a page.

  const fill = { name: textField(input, 'secret'), field: textField(input, 'field'), origin }
  const allow = (how: 'auto' | 'card') => vault.allowFill(conversation.key, { ...fill, how })
  // A one-time code is asked for each time.
  if (helper || fill.field === 'totp') return consent(call, check, card.summary, () => allow('card'))

  const grant = vault.fillGrant(fill.name, origin, fill.field)
  if (grant) {
    vault.allowFill(conversation.key, { ...fill, how: 'grant', grantId: grant.id })
    conversation.log('secret.grant-used', { tool, grant: grant.id })
    return ALLOW
  }
  if (ownTurn) {
    allow('auto')
    conversation.log('secret.fill-auto', { tool, origin })
    return ALLOW
  }
  return consent(call, check, card.summary, () => allow('card'), {
    grantOffer: VAULT_COPY.offerFill(origin, fill.field),
    created: (id) => vault.offerFill(id, fill),
  })
}

const runDecision = async (call: VaultCall, check: Check): Promise<ToolDecision> => {
  const { tool, input, helper, caller } = call
  const { vault, conversation } = check
  const { key, cwd } = conversation
  const card = vault.runCard(input, cwd)
  if ('refuse' in card) return refuse(call, check, 'no-secret', card.refuse)

  const found = await vault.runUse(input, cwd)
  if (call.signal?.aborted) return refuse(call, check, 'declined', REFUSALS.stopped)
  const allow = () => vault.allowRun(key, input, { how: 'card', place: card.place })
  const target = JSON.stringify(card.place)
  if ('why' in found) return consent(call, check, `${card.summary}\n${found.why}`, allow, { target })
  if (helper || followsOthers(caller)) return consent(call, check, card.summary, allow, { target })

  const { use, names } = found
  const grants = vault.runGrants(names, use)
  if (grants) {
    vault.allowRun(key, input, { how: 'grant', use, grants })
    conversation.log('secret.grant-used', { tool, grants: grants.map(({ id }) => id) })
    return ALLOW
  }
  return consent(call, check, `${card.summary}\n${VAULT_COPY.vaultRunUnpinned}`, allow, {
    target,
    grantOffer: VAULT_COPY.offerRun,
    created: (id) => vault.offerRun(id, { names, use }),
  })
}

const newPasswordDecision = async (call: VaultCall, check: Check): Promise<ToolDecision> => {
  const { vault, conversation } = check
  const card = vault.newPasswordCard(call.input, call.front)
  if ('refuse' in card) return refuse(call, check, 'no-secret', card.refuse)
  const { summary, origin, username, name } = card
  return consent(call, check, summary, () =>
    vault.allowNewPassword(conversation.key, { origin, username, name }),
  )
}

/** The person types the values into the card, which stores them; nothing is handed on here. */
const requestDecision = async (call: VaultCall, check: Check): Promise<ToolDecision> => {
  const card = check.vault.requestCard(call.input)
  if ('refuse' in card) return refuse(call, check, 'no-secret', card.refuse)
  return consent(call, check, card.summary, () => {}, { noEdit: true })
}

const consent = async (
  call: VaultCall,
  check: VaultCheck,
  summary: string,
  allow: () => void,
  options?: CardOptions,
): Promise<ToolDecision> => {
  const { status } = await check.ask(summary, options)
  switch (status) {
    case 'approved':
      allow()
      return ALLOW
    case 'edited':
      return refuse(call, check, 'edit', VAULT_COPY.noEdit)
    case 'declined':
      return refuse(call, check, 'declined', REFUSALS.declined)
    case 'pending':
      return refuse(call, check, 'unanswered', REFUSALS.unanswered)
    default:
      return refuse(call, check, 'declined', REFUSALS.stopped)
  }
}

const refuse = (
  { tool }: VaultCall,
  { conversation }: VaultCheck,
  reason: string,
  message: string,
): ToolDecision => {
  conversation.log('secret.denied', { reason, tool })
  return { behavior: 'deny', message }
}

import {
  type Approval,
  type FilledFields,
  fields,
  type SecretRequest,
  secretRequestOf,
  VAULT_TEXT_MAX,
} from '@pelmoria/contract'
import { type ApprovalStore, SECRET_REQUEST } from '../../approvals'
import { bareKey, type Core } from '../../core'
import type { VaultStore } from '../vault-store'
import { REQUEST_COPY } from './texts'

export type RequestFillAnswer = { ok: true; name: string; missing: string[] } | { ok: false; why: string }

interface RequestDeps extends Pick<Core, 'emit' | 'log'> {
  store: VaultStore
  approvals: Pick<ApprovalStore, 'get' | 'pending' | 'decide'>
  /** Called after a secret was stored. */
  valuesChanged(): void
}

const pendingRequest = (card: Approval | null): SecretRequest | null =>
  card?.status === 'pending' && card.tool === SECRET_REQUEST ? secretRequestOf(card.input) : null

/** Handles the cards on which agents ask for a new secret. */
export class SecretRequests {
  /**
   * The values filled in by the browser, by card and field. They stay in memory until the card is answered, and no page
   * gets them.
   */
  private readonly requestFills = new Map<string, Map<string, { value: string; origin: string }>>()

  constructor(private readonly deps: RequestDeps) {}

  /** Stores a value that the browser read from a page for the conversation's newest card with that field. */
  fill(sessionKey: string, field: string, given: string, origin: string): RequestFillAnswer {
    const { approvals, emit, log } = this.deps
    const card = approvals.pending(sessionKey).findLast((one) => pendingRequest(one)?.fields.includes(field))
    const request = pendingRequest(card ?? null)
    if (!card || !request) return { ok: false, why: REQUEST_COPY.noCard }
    const value = bareKey(given)
    if (value === '' || value.length > VAULT_TEXT_MAX || value.includes('\0')) {
      return { ok: false, why: REQUEST_COPY.badValue }
    }
    const { id } = card
    const fills = this.requestFills.get(id) ?? new Map()
    this.requestFills.set(id, fills.set(field, { value, origin }))
    emit({ type: 'vault.requestFilled', id, ...this.fillsView(id) })
    log('secret.request-filled', sessionKey, { id, name: request.name, field, origin })
    return { ok: true, name: request.name, missing: request.fields.filter((one) => !fills.has(one)) }
  }

  fillsView(id: string): FilledFields {
    this.prune()
    const fills = [...(this.requestFills.get(id) ?? [])]
    return {
      fields: fills.map(([field]) => field),
      from: Object.fromEntries(fills.map(([field, { origin }]) => [field, origin])),
    }
  }

  /**
   * Stores the typed values, or else those from the browser, and approves the card. If storing throws, the card stays
   * pending.
   */
  answer(id: string, values: unknown): void {
    const { store, approvals, valuesChanged, emit, log } = this.deps
    const request = pendingRequest(approvals.get(id))
    if (!request) throw new Error(REQUEST_COPY.over)
    const valueFor = (field: string): string => {
      const typed = fields(values)[field]
      return (typeof typed === 'string' && typed) || (this.requestFills.get(id)?.get(field)?.value ?? '')
    }
    store.put({
      ...request,
      fields: request.fields.map((name) => ({ name, type: 'text', value: valueFor(name) })),
    })
    this.requestFills.delete(id)
    valuesChanged()
    const approval = approvals.decide(id, 'approve')
    if (!approval) return
    log('approval.decided', approval.sessionKey, { id, status: approval.status })
    emit({ type: 'approval.decided', approval })
  }

  /** Removes the values of cards that are no longer pending. */
  prune(): void {
    for (const id of this.requestFills.keys()) {
      if (this.deps.approvals.get(id)?.status !== 'pending') this.requestFills.delete(id)
    }
  }
}

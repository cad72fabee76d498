import type { Emit } from '../../core'
import type { FillUse, RunUse, SecretFieldName, VaultAccess, VaultGrant } from './vault-access'

/** A value that may be filled into a page once. */
interface FillDecision extends SecretFieldName {
  origin: string
  how: 'grant' | 'auto' | 'card'
  grantId?: string
}

/** A run with secrets that may happen once; `input` tells which call it is for. */
type RunDecision = { input: string } & (
  | { how: 'card' }
  | { how: 'grant'; use: RunUse; grants: (VaultGrant & { name: string })[] }
)

interface NewPasswordDecision {
  origin: string
  username: string
  name: string
}

interface FillOffer extends SecretFieldName {
  origin: string
}

interface RunOffer {
  names: string[]
  use: RunUse
}

/** Decisions of each conversation, in their order. Each is taken once. */
class Decided<Decision> {
  private readonly byConversation = new Map<string, Decision[]>()

  add(key: string, decision: Decision): void {
    this.byConversation.set(key, [...(this.byConversation.get(key) ?? []), decision])
  }

  take(key: string, fits: (decision: Decision) => boolean): Decision | null {
    const decisions = this.byConversation.get(key) ?? []
    const found = decisions.find(fits)
    if (!found) return null
    this.byConversation.set(
      key,
      decisions.filter((decision) => decision !== found),
    )
    return found
  }
}

/**
 * Carries what was decided about secrets from the conversation to the tool that acts on it, and from the card to the
 * vault. All of it is forgotten when the engine ends.
 */
export class VaultHooks {
  readonly fillDecided = new Decided<FillDecision>()
  readonly runDecided = new Decided<RunDecision>()
  readonly newPasswordDecided = new Decided<NewPasswordDecision>()
  private readonly fillOffers = new Map<string, FillOffer>()
  private readonly runOffers = new Map<string, RunOffer>()

  constructor(
    readonly store: VaultAccess,
    private readonly emit: Emit,
  ) {}

  /** The card may lead to a standing grant for that field on that site. */
  offerFill(approvalId: string, offer: FillOffer): void {
    this.fillOffers.set(approvalId, offer)
  }

  /** The card may lead to standing grants for exactly that run. */
  offerRun(approvalId: string, offer: RunOffer): void {
    this.runOffers.set(approvalId, offer)
  }

  /** The card is being decided; with `accepted` its offer becomes a standing grant. */
  settleOffers(approvalId: string, accepted: boolean): void {
    const fill = this.fillOffers.get(approvalId)
    const run = this.runOffers.get(approvalId)
    this.fillOffers.delete(approvalId)
    this.runOffers.delete(approvalId)
    if (!accepted) return
    const granted =
      (run && this.grantAll(run.names, run.use)) ||
      (fill && this.grantAll([fill.name], { kind: 'fill', origin: fill.origin, fields: [fill.field] }))
    if (granted) this.emit({ type: 'vault.changed' })
  }

  /** Every secret gets the grant, or none does. */
  private grantAll(names: string[], use: RunUse | FillUse): boolean {
    const made = names.flatMap((name) => {
      const grant = unlessClosed(() => this.store.addGrant(name, use))
      return grant ? { name, grant } : []
    })
    if (made.length === names.length) return true
    unlessClosed(() => {
      const { secrets } = this.store.list()
      for (const { name, grant } of made) {
        const secret = secrets.find((one) => one.name === name)
        if (secret) this.store.revokeGrant(secret.id, grant.id)
      }
    })
    return false
  }
}

/** A closed vault gives no grant; the card itself still stands, and the next such call asks again. */
const unlessClosed = <Answer>(ask: () => Answer): Answer | null => {
  try {
    return ask()
  } catch {
    return null
  }
}

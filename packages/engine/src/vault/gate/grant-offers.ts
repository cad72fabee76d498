import type { FillUse, RunUse } from '@pelmoria/contract'
import type { VaultStore } from '../vault-store'

interface Offer {
  names: string[]
  use: FillUse | RunUse
}

/** The standing grants that pending cards offer, by approval id. */
export class GrantOffers {
  private readonly offers = new Map<string, Offer>()

  constructor(
    private readonly store: VaultStore,
    private readonly onGranted: () => void,
  ) {}

  add(approvalId: string, offer: Offer): void {
    this.offers.set(approvalId, offer)
  }

  /** Removes the card's offer. If the person accepted it, stores the grant. */
  close(approvalId: string, accepted: boolean): void {
    const offer = this.offers.get(approvalId)
    this.offers.delete(approvalId)
    if (offer && accepted && this.grantAll(offer)) this.onGranted()
  }

  /** Adds the grant to every item, or to none if one fails. */
  private grantAll({ names, use }: Offer): boolean {
    const made = names.flatMap((name) => {
      const grant = orNullIfClosed(() => this.store.addGrant(name, use))
      return grant ? { name, grant } : []
    })
    if (made.length === names.length) return true
    const { secrets } = this.store.list()
    for (const { name, grant } of made) {
      const item = secrets.find((one) => one.name === name)
      if (item) orNullIfClosed(() => this.store.revokeGrant(item.id, grant.id))
    }
    return false
  }
}

/** Returns null if the vault cannot be written. The current call stays allowed, and the next one asks again. */
const orNullIfClosed = <Answer>(write: () => Answer): Answer | null => {
  try {
    return write()
  } catch {
    return null
  }
}

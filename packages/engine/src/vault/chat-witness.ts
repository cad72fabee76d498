import { texts } from '@pelmoria/contract'
import type { Settings } from '../core'
import type { ChatGrant, VaultBody } from './vault-body'

const KEY = 'vault.chatGrants'

/**
 * The ids of the chat grants that were created on this PC. A chat grant in the vault file is valid only if its id is
 * also stored here.
 */
export class ChatWitness {
  constructor(private readonly settings: Settings) {}

  /** The chat grants that were created on this PC. */
  validGrants({ chatGrants = [] }: VaultBody): ChatGrant[] {
    const ids = this.ids()
    return chatGrants.filter(({ id }) => ids.includes(id))
  }

  add(grantId: string): void {
    this.store([...this.ids(), grantId])
  }

  /** Removes grants that are no longer in the vault file. */
  remove(grants: readonly { id: string }[]): void {
    if (grants.length === 0) return
    try {
      this.store(this.ids().filter((id) => !grants.some((grant) => grant.id === id)))
    } catch {
      // Ignore the error: an id that is left over, without its grant, allows nothing.
    }
  }

  private ids(): string[] {
    return texts(this.settings.getJson(KEY))
  }

  private store(ids: string[]): void {
    this.settings.set(KEY, JSON.stringify(ids.sort()))
  }
}

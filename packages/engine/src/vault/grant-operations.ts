import { randomUUID } from 'node:crypto'
import type { GrantUse, ProviderId, RunUse, SecretUser, VaultGrant, VaultItem } from '@pelmoria/contract'
import { chatValid, fitsItem, grantSummary, sameUse, withoutItem } from './grant-rules'
import { textField } from './item-operations'
import type { StoreParts } from './store-parts'
import type { VaultBody } from './vault-body'

const itemNamed = (body: VaultBody | undefined, name: string) =>
  body?.items.find((item) => item.name === name)

/** A grant of the item, or a chat grant for it. */
const grantOf = (body: VaultBody, item: VaultItem, grantId: string): VaultGrant | undefined =>
  item.grants.find(({ id }) => id === grantId) ??
  body.chatGrants?.find((grant) => grant.id === grantId && grant.item === item.id)

/**
 * Adds, finds, counts and revokes standing grants. `witness` knows the chat grants that were created on this PC; any
 * other in the vault file is invalid.
 */
export const grantOperations = ({ files, witness, clock, log }: StoreParts) => {
  /** Saves if `change` returns true. Ignores errors. */
  const updateQuietly = (change: (body: VaultBody) => boolean): void => {
    try {
      const { body, save } = files.openForEdit()
      if (change(body)) save()
    } catch {
      // Ignore the error: the secret was used, even if the use cannot be counted.
    }
  }

  return {
    /**
     * Returns the new grant, or the existing one for the same use. Null if the item is missing or does not fit the use.
     */
    addGrant(name: string, use: GrantUse): VaultGrant | null {
      const { body, save } = files.openForEdit()
      const item = itemNamed(body, name)
      if (!item || !fitsItem(use, item)) return null
      const validChatGrants = witness.validGrants(body)
      const own = [
        ...item.grants,
        ...validChatGrants.filter((grant) => grant.item === item.id).map(withoutItem),
      ]
      const existing = own.find((grant) => sameUse(grant.use, use))
      if (existing) return existing

      const grant = { id: randomUUID(), use, createdAt: clock.now(), uses: 0 }
      if (use.kind === 'chat') body.chatGrants = [...validChatGrants, { ...grant, item: item.id, use }]
      else item.grants.push(grant)
      save()
      if (use.kind === 'chat') witness.add(grant.id)
      log('secret.grant-added', { name, grant: grant.id, use: grantSummary(use) })
      return grant
    },

    revokeGrant(id: string, grantId: string): boolean {
      const { body, save } = files.openForEdit()
      const item = body.items.find((one) => one.id === id)
      const grant = item && grantOf(body, item, grantId)
      if (!item || !grant) return false
      item.grants = item.grants.filter((one) => one !== grant)
      body.chatGrants &&= body.chatGrants.filter((one) => one !== grant)
      save()
      if (grant.use.kind === 'chat') witness.remove([grant])
      log('secret.grant-revoked', { name: item.name, grant: grantId, use: grantSummary(grant.use) })
      return true
    },

    fillGrant(name: string, origin: string, field: string): VaultGrant | null {
      const login = itemNamed(files.read(), name)
      const grant = login?.grants.find(
        ({ use }) =>
          use.kind === 'fill' && use.origin === origin && use.fields.includes(field) && fitsItem(use, login),
      )
      return grant ?? null
    },

    /** The grants for exactly this run. Null unless every named item has one. */
    runGrants(names: readonly string[], use: RunUse): { name: string; id: string }[] | null {
      const body = files.read()
      const found = names.flatMap((name) => {
        const grant = itemNamed(body, name)?.grants.find((one) => sameUse(one.use, use))
        return grant ? [{ name, id: grant.id }] : []
      })
      return names.length > 0 && found.length === names.length ? found : null
    },

    /** The token that the provider's conversations may use. */
    chatSecret(provider: ProviderId): { name: string; field: string; grantId: string; value: string } | null {
      const body = files.read()
      if (!body) return null
      for (const grant of witness.validGrants(body)) {
        const item = body.items.find(({ id }) => id === grant.item)
        const field = textField(item, grant.use.field)
        if (grant.use.provider === provider && field && chatValid(grant, item)) {
          return { name: item.name, field: field.name, grantId: grant.id, value: field.value }
        }
      }
      return null
    },

    /** Counts a use of the grant. Never throws. */
    noteGrantUse(name: string, grantId: string): void {
      updateQuietly((body) => {
        const item = itemNamed(body, name)
        const grant = item && grantOf(body, item, grantId)
        if (!grant) return false
        grant.uses++
        grant.lastUsedAt = clock.now()
        return true
      })
    },

    /** Stores who used the items last. Never throws. */
    markUsed(names: readonly string[], by: SecretUser): void {
      updateQuietly((body) => {
        const used = body.items.filter(({ name }) => names.includes(name))
        for (const item of used) Object.assign(item, { lastUsedAt: clock.now(), lastUsedBy: by })
        return used.length > 0
      })
    },
  }
}

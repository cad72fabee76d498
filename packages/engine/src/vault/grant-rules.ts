import { isDeepStrictEqual } from 'node:util'
import { type GrantUse, LOGIN_TOTP, splitEnvEntry, type VaultGrant, type VaultItem } from '@pelmoria/contract'
import type { ChatGrant } from './vault-body'

export const sameUse = (a: GrantUse, b: GrantUse): boolean => isDeepStrictEqual(a, b)

/** Whether the item has the site and the fields that the grant is for. */
export const fitsItem = (use: GrantUse, item: VaultItem): boolean => {
  const has = (field: string) => item.fields.some(({ name }) => name === field)
  switch (use.kind) {
    case 'fill':
      return (
        !!item.origins?.includes(use.origin) &&
        use.fields.every((field) => field !== LOGIN_TOTP && has(field))
      )
    case 'run': {
      const own = use.env.map(splitEnvEntry).filter(({ name }) => name === item.name)
      return own.length > 0 && own.every(({ field }) => has(field))
    }
    case 'chat':
      return (
        item.kind === 'token' && item.fields.some(({ name, type }) => name === use.field && type === 'text')
      )
  }
}

/** Whether the grant was given for this item, and the item still has the granted token field. */
export const chatValid = (grant: ChatGrant, item?: VaultItem): item is VaultItem =>
  item?.id === grant.item && fitsItem(grant.use, item)

/**
 * The grants that remain valid after an edit. A run refers to its secrets by name, so renaming the item ends its
 * grants.
 */
export const grantsStillValid = (item: VaultItem, oldName: string): VaultGrant[] =>
  item.grants.filter(
    ({ use }) =>
      (use.kind === 'fill' || (use.kind === 'run' && oldName === item.name)) && fitsItem(use, item),
  )

/** For the event log. */
export const grantSummary = (use: GrantUse): string => {
  switch (use.kind) {
    case 'fill':
      return `fill ${use.origin} ${use.fields.join(',')}`
    case 'run':
      return `run ${use.interpreter} ${use.at.script}`
    case 'chat':
      return `chat ${use.provider} ${use.field}`
  }
}

export const withoutItem = ({ item: _, ...grant }: ChatGrant): VaultGrant => grant

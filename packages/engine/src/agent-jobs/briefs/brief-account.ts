import type { AccountView } from '@pelmoria/contract'

/** Stands for the person's own login, which has no id. */
export const OWN_LOGIN = ''

interface Logins {
  /** The login of the conversation that the brief is about. */
  own: string | null
  accounts: AccountView[]
  /** Whether conversations may switch to another login automatically. */
  auto: boolean
  /** Logins on which writing a brief has hit the limit, with the time until which they are not used. */
  skipUntil: ReadonlyMap<string, number>
  now: number
}

/**
 * Chooses the login that writes a brief; `id` is null for the person's own login. Undefined if no login can be used.
 */
export const briefAccount = ({
  own,
  accounts,
  auto,
  skipUntil,
  now,
}: Logins): { id: string | null } | undefined => {
  const isFree = (id: string) => (skipUntil.get(id) ?? 0) <= now
  if (accounts.length === 0) return isFree(OWN_LOGIN) ? { id: null } : undefined
  const usable = accounts.filter(
    ({ id, status }) => isFree(id) && status !== 'needs-check' && status !== 'limited',
  )
  return usable.find(({ id }) => id === own) ?? (auto ? usable[0] : undefined)
}

import type { AccountMethods } from '@pelmoria/contract'
import { type Handlers, type Log, removeTempFolder } from '../core'
import type { AccountStore } from './account-store'
import type { AccountUsage } from './account-usage'

interface AccountMethodDeps {
  accounts: AccountStore
  usage: Pick<AccountUsage, 'usageOf'>
  log: Log
  /** The logins that conversations use now. */
  inUse(): ReadonlySet<string>
  /** Lets the person sign in. Resolves with a temporary folder that holds the new login. */
  login(): Promise<string>
  /** Called when conversations that wait for a login may be able to continue. */
  freed(accountId: string): void
}

export const accountMethods = ({
  accounts,
  usage,
  log,
  inUse,
  login,
  freed,
}: AccountMethodDeps): Handlers<AccountMethods> => ({
  'accounts.list': async () => {
    const used = await Promise.all(
      accounts.rows().map(async ({ id }) => [id, await usage.usageOf(id)] as const),
    )
    const usagePct = new Map(used)
    return {
      accounts: accounts.list(inUse()).map((view) => ({ ...view, usagePct: usagePct.get(view.id) ?? null })),
      auto: accounts.auto,
    }
  },
  'accounts.add': async () => {
    const folder = await login()
    try {
      const account = await accounts.add(folder)
      log('account.added', null, { id: account.id, label: account.label })
      freed(account.id)
      return { account }
    } finally {
      await removeTempFolder(folder) // On Windows the browser may still use it as its working directory.
    }
  },
  'accounts.remove': async ({ id }) => {
    await accounts.remove(id)
    log('account.removed', null, { id })
    freed(id)
    return { ok: true }
  },
  'accounts.setAuto': ({ auto }) => {
    accounts.setAuto(auto)
    log('account.auto', null, { auto })
    // Conversations that wait for their own login may go on with another one now.
    const free = auto ? accounts.nextAvailable() : null
    if (free !== null) freed(free)
    return { ok: true }
  },
})

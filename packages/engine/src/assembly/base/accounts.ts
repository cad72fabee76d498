/*
 * Connects the stored accounts with the readings of their usage, the reset coupons and the
 * conversations. An `account.limited` event goes first to the usage and then to the coupons, and
 * `freed` tells the conversations about an account that can be used again. Functions given in
 * `world` take the place of the real service and login. One abort signal is shared by renewals and
 * logins, so `stop` reaches both.
 */
import path from 'node:path'
import {
  AccountUsage,
  accountMethods,
  fetchUsage,
  loginNewAccount,
  ResetClaims,
  refreshLogin,
  throttleRenewals,
  useResetCoupon,
} from '../../accounts'
import type { Area } from '../../area'
import type { Core } from '../../core'
import type { SessionManager } from '../../sessions'
import type { BaseNeeds } from './base-needs'
import type { Claude } from './claude'

interface AccountNeeds extends BaseNeeds {
  claude: Claude
  sessions: Pick<SessionManager, 'zun' | 'accountFreed' | 'accountsInUse'>
}

/** Connects the person's Claude accounts with the vendor's service and with the conversations. */
export const createAccounts = (
  { clock, settings, log }: Core,
  { world, stores, claude, sessions }: AccountNeeds,
) => {
  const { accounts, loginApi: api } = stores
  const stopping = new AbortController()
  const { signal } = stopping
  const freed = (accountId: string) => sessions.accountFreed(accountId)

  // Made once and shared by all readings, since a throttle built anew for each reading would have
  // nothing to hold back.
  const refresh = throttleRenewals(clock, async (folder) =>
    refreshLogin(folder, { claudePath: claude.path(), signal }),
  )
  const readUsage = (file: string) =>
    fetchUsage(file, {
      api,
      now: clock.now(),
      refresh,
      log: (why) => {
        // The log names a login by the folder that holds its file: `logins/abc/file.json` gives
        // `abc`.
        const dir = path.basename(path.dirname(file))
        // Once the engine is stopping, a failure may come from the abort itself, so it is not
        // logged.
        if (!signal.aborted) log('usage.failed', null, { dir, why })
      },
    })
  const usage = new AccountUsage({ accounts, clock, log, freed, read: world.usage ?? readUsage })
  const claims = new ResetClaims({
    accounts,
    usage,
    clock,
    settings,
    log,
    claim: world.resetCoupon ?? ((file, week) => useResetCoupon(file, { api, now: clock.now(), ...week })),
    post: (text) => sessions.zun.post('assistant', text),
    notify: world.notify,
  })

  return {
    usageOf: (accountId: string) => usage.usageOf(accountId),
    methods: [
      accountMethods({
        accounts,
        usage,
        log,
        freed,
        inUse: () => sessions.accountsInUse(),
        login: world.login ?? (async () => loginNewAccount({ claudePath: claude.path(), signal })),
      }),
    ],
    onEvent(event): void {
      if (event.type !== 'account.limited') return
      // Recorded first, because the claims work with the same `usage`.
      usage.recordLimit(event.accountId)
      // Not awaited, so a slow claim does not hold up the event.
      void claims.useCoupon(event.accountId)
    },
    stop(): void {
      stopping.abort()
      claims.stop()
    },
  } satisfies Area & Pick<AccountUsage, 'usageOf'>
}

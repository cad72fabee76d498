/*
 * Keeps the accounts and their usage, and reacts when one reaches its limit. `AccountUsage` reads
 * through `fetchUsage`, which can renew a login by running the Claude program. A limit event
 * updates the usage and then tries a reset coupon. One abort signal, shared by renewals and new
 * logins, ends them when the area stops.
 */
import path from 'node:path'
import type { EngineEvent } from '@pelmoria/contract'
import {
  AccountStore,
  AccountUsage,
  accountMethods,
  fetchUsage,
  LoginApi,
  loginNewAccount,
  ResetClaims,
  refreshLogin,
  renewSparingly,
  restoreDisplay,
  tokenIdentity,
  useResetCoupon,
} from '../../accounts'
import type { EngineCore } from '../engine-core'
import type { Claude } from './claude'

interface LoginNeeds {
  claude: Claude
}

export type Logins = ReturnType<typeof createLogins>

/** The person's logins of the Claude program, joined to the vendor's service and to the conversations. */
export const createLogins = (core: EngineCore, { claude }: LoginNeeds) => {
  // `sessions` is a function and is called only inside callbacks, so the session manager may be
  // created after the logins.
  const { clock, settings, log, world, sessions } = core
  const stopping = new AbortController()
  const { signal } = stopping
  const api = new LoginApi(world.loginApi)
  const identity = (file: string) => tokenIdentity(file, api)
  const freed = (accountId: string) => sessions().accountFreed(accountId)

  const accounts = new AccountStore({ ...core, root: path.join(core.dataDir, 'accounts'), identity })
  // The program's path is looked up at each renewal, since it may have moved.
  const refresh = renewSparingly(clock, async (folder) =>
    refreshLogin(folder, { claudePath: claude.path(), signal }),
  )
  const usage = new AccountUsage({
    accounts,
    clock,
    log,
    freed,
    read: (file) =>
      fetchUsage(file, {
        api,
        now: clock.now(),
        refresh,
        log: (why) => {
          // Only the folder's name is logged: `accounts/a1/login.json` gives `a1`.
          const dir = path.basename(path.dirname(file))
          // Stopping aborts running work, and the failures that follow from it are not worth an
          // entry.
          if (!signal.aborted) log('usage.failed', null, { dir, why })
        },
      }),
  })
  const claims = new ResetClaims({
    accounts,
    usage,
    clock,
    settings,
    log,
    claim: (file, week) => useResetCoupon(file, { api, now: clock.now(), ...week }),
    tell: (text) => sessions().zun.post('assistant', text),
    notify: world.notify,
  })

  return {
    accounts,
    methods: [
      accountMethods({
        accounts,
        usage,
        log,
        freed,
        inUse: () => sessions().accountsInUse(),
        login: async () => loginNewAccount({ claudePath: claude.path(), signal }),
      }),
    ],
    restoreDisplay: () =>
      restoreDisplay(world.userConfigDir, {
        identity,
        configFile: world.userClaudeJson,
        log: (line) => log('display.restore', null, { line }),
      }),
    onEvent: (event: EngineEvent): void => {
      if (event.type !== 'account.limited') return
      // The limit is noted first, so the coupon attempt starts with the usage already updated.
      usage.noteLimited(event.accountId)
      void claims.useCoupon(event.accountId)
    },
    stop: (): void => {
      stopping.abort()
      claims.stop()
    },
  }
}

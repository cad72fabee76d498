import { join } from 'node:path'
import { bounded, type Clock, isRecent, type Log } from '../core'
import type { AccountStore } from './account-store'
import { CREDENTIALS_FILE } from './login-token'
import type { UsageRead } from './usage'

/** How long a reading stays in the cache. */
const USAGE_TTL_MS = 60_000
/** How long callers wait for a new reading before they get the cached one. */
const USAGE_WAIT_MS = 400

interface AccountUsageDeps {
  accounts: AccountStore
  clock: Clock
  log: Log
  /** Reads the usage of the login in a credentials file. */
  read(credentials: string): Promise<UsageRead>
  /** Called when a login can be used again before its reported limit ends. */
  freed(accountId: string): void
}

/**
 * Reads how much of its allowance each login has used. Except for `reread`, asks the vendor at most once a minute for
 * each login.
 */
export class AccountUsage {
  private readonly known = new Map<string, { at: number; pct: number | null }>()
  private readonly running = new Map<string, Promise<number | null>>()
  /** Logins that reached a limit after their latest reading began. That reading must not lift the limit. */
  private readonly limitedSinceRead = new Set<string>()

  constructor(private readonly deps: AccountUsageDeps) {}

  recordLimit(accountId: string): void {
    this.limitedSinceRead.add(accountId)
  }

  /** The used percentage, or null when it is unknown. */
  async usageOf(accountId: string): Promise<number | null> {
    const { clock } = this.deps
    const known = this.known.get(accountId)
    if (known && isRecent(known.at, USAGE_TTL_MS, clock)) return known.pct
    return bounded(this.readOnce(accountId), { ms: USAGE_WAIT_MS, clock }).catch(() => known?.pct ?? null)
  }

  /** Reads the usage now. A request already under way may bring an old value, so wait for it and send another. */
  async reread(accountId: string): Promise<void> {
    await this.running.get(accountId)
    await this.readOnce(accountId)
  }

  /** Concurrent callers share one request. Never rejects. */
  private readOnce(accountId: string): Promise<number | null> {
    let reading = this.running.get(accountId)
    if (!reading) {
      reading = this.read(accountId)
        .catch(() => null) // The login was removed, or the engine has stopped.
        .finally(() => this.running.delete(accountId))
      this.running.set(accountId, reading)
    }
    return reading
  }

  private async read(accountId: string): Promise<number | null> {
    const { accounts, clock, log, read, freed } = this.deps
    this.limitedSinceRead.delete(accountId)
    const { pct, full } = await read(join(accounts.dirOf(accountId), CREDENTIALS_FILE))
    this.known.set(accountId, { at: clock.now(), pct })
    const limitIsOlder = !this.limitedSinceRead.has(accountId)
    if (full === false && limitIsOlder && accounts.view(accountId)?.status === 'limited') {
      accounts.clearLimited(accountId)
      log('account.unlimited', null, { accountId })
      freed(accountId)
    }
    return pct
  }
}

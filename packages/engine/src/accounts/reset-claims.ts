import { join } from 'node:path'
import { setImmediate as laterTask } from 'node:timers/promises'
import type { Clock, Log, Settings, Timer } from '../core'
import type { AccountStore } from './account-store'
import type { AccountUsage } from './account-usage'
import { CREDENTIALS_FILE } from './login-token'
import type { ClaimDeps, ClaimOutcome } from './reset-coupon'
import { ACCOUNT_TEXTS, couponCard } from './texts'

/** When the usage is read again after a claim, since it may take a while to change. */
const REREAD_AFTER_MS = [0, 5_000, 30_000]

interface ResetClaimsDeps {
  accounts: AccountStore
  usage: AccountUsage
  clock: Clock
  settings: Settings
  log: Log
  /** Lifts the weekly limit of the login in a credentials file, if the vendor has granted a reset coupon. */
  claim(credentials: string, week: Pick<ClaimDeps, 'triedFor' | 'claiming'>): Promise<ClaimOutcome>
  /** Tells the person in the assistant's conversation. */
  post(text: string): void
  notify?(title: string, body: string): void
}

/** Lifts weekly limits with the vendor's reset coupons (grants) when no other login can be used. */
export class ResetClaims {
  private running = false
  private stopped = false
  private readonly queue: string[] = []
  private pause: Timer | null = null

  constructor(private readonly deps: ResetClaimsDeps) {}

  /**
   * Tries to lift a login's weekly limit with the vendor's reset coupon. Logins are handled one after the other, in a
   * later task than the event that reported the limit.
   */
  async useCoupon(loginId: string): Promise<void> {
    if (this.stopped) return
    if (this.running) {
      if (!this.queue.includes(loginId)) this.queue.push(loginId)
      return
    }
    this.running = true
    await laterTask()
    try {
      await this.run(loginId)
    } catch (error) {
      if (!this.stopped) this.log(loginId, { kind: 'failed', why: String(error) })
    }
    this.running = false
    const next = this.queue.shift()
    if (next !== undefined) await this.useCoupon(next)
  }

  /** Starts no new claim, and ignores the result of a running one. */
  stop(): void {
    this.stopped = true
    if (this.pause) this.deps.clock.clearTimeout(this.pause)
  }

  /** Uses at most one coupon: for this login or, if that fails, for another limited one. */
  private async run(limitedId: string): Promise<void> {
    const { accounts } = this.deps
    if (this.stopped) return
    if (this.hasUsableLogin()) {
      this.log(limitedId, { kind: 'skipped', why: 'other_account' })
      return
    }
    const others = accounts.auto ? accounts.list().map(({ id }) => id) : []
    for (const id of new Set([limitedId, ...others])) {
      if (this.stopped || this.hasUsableLogin()) return
      if (this.isLimited(id) && (await this.tryAccount(id))?.kind === 'used') return
    }
  }

  /** Tries to lift the login's limit with a coupon. Returns null if the engine stopped meanwhile. */
  async tryAccount(id: string): Promise<ClaimOutcome | null> {
    const { accounts, settings, claim } = this.deps
    const weekKey = `coupon.triedFor.${id}`
    const before = settings.get(weekKey)
    const triedFor = Number(before ?? Number.NaN)
    const outcome = await claim(join(accounts.dirOf(id), CREDENTIALS_FILE), {
      triedFor: Number.isFinite(triedFor) ? triedFor : null,
      claiming: (weeklyResetsAt) => settings.set(weekKey, String(weeklyResetsAt)),
    })
    if (this.stopped) return null
    this.log(id, outcome)
    // Restore the previous value, so that a refused coupon is tried again in the same week.
    if (outcome.kind === 'refused' && outcome.result !== 'already_used') {
      if (before === undefined) settings.delete(weekKey)
      else settings.set(weekKey, before)
    }
    // The claim of this week may have lifted the limit by now.
    if (outcome.kind === 'skipped' && outcome.why === 'tried_this_week') await this.reread(id, [0])
    if (outcome.kind === 'used') {
      await this.reread(id, REREAD_AFTER_MS)
      if (!this.stopped) this.announceCouponUse(id, outcome.left)
    }
    return outcome
  }

  /** Reads the usage until the login is no longer limited, which resumes the conversations that wait for it. */
  private async reread(id: string, waits: number[]): Promise<void> {
    const isDone = () => this.stopped || !this.isLimited(id)
    for (const wait of waits) {
      if (wait > 0 && !isDone()) await this.sleep(wait)
      if (isDone()) return
      await this.deps.usage.reread(id)
    }
  }

  private announceCouponUse(id: string, left: number): void {
    const { accounts, post, notify } = this.deps
    const text = couponCard(accounts.label(id), left, !this.isLimited(id))
    post(text)
    notify?.(ACCOUNT_TEXTS.couponUsed, text)
  }

  private hasUsableLogin(): boolean {
    const { accounts } = this.deps
    return accounts.auto && accounts.nextAvailable() !== null
  }

  private isLimited(id: string): boolean {
    return this.deps.accounts.view(id)?.status === 'limited'
  }

  private sleep(ms: number): Promise<void> {
    return new Promise((resolve) => {
      this.pause = this.deps.clock.setTimeout(resolve, ms)
      this.pause.unref?.()
    })
  }

  private log(accountId: string, detail: object): void {
    this.deps.log('account.coupon', null, { accountId, ...detail })
  }
}

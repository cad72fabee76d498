/*
 * Joins the ledger store and the estimates on one industry table. Ledger calls go through
 * `stateAfter`, which reads the state only after the change has run. `plan` and `curve` take the
 * profile from the caller, check it against that same table and leave the ledger as it is.
 */
import path from 'node:path'
import { finite, type TaxCurveResult, type TaxPlanYear, type TaxState } from '@pelmoria/contract'
import type { Core } from '../core'
import { curve, plan, taxpayerOf } from './estimate/plan'
import { IndustryFile } from './industries/industry-file'
import { checkProfile, checkYear } from './ledger/checks'
import { TaxStore } from './ledger/tax-store'

/**
 * With no range given, the curve runs from 3,000,000 to 9,000,000 won: 60 steps of 100,000.
 */
const CURVE = { from: 3_000_000, step: 100_000, leastStep: 10_000, steps: 60 }

/**
 * Gives undefined for a number that does not fit, so that `curve` falls back to a default instead
 * of refusing the call.
 */
const validNumber = (value: unknown, fits: (number: number) => boolean): number | undefined => {
  const number = finite(value)
  return number !== undefined && fits(number) ? number : undefined
}

/** Combines the ledger, the industry table and the estimate. Accepts unchecked values. */
export class TaxPlanner {
  readonly industries
  readonly store

  constructor(private readonly core: Core) {
    this.industries = new IndustryFile(path.join(core.dataDir, 'tax', 'industry-codes.csv'))
    this.store = new TaxStore(core, this.industries)
  }

  /**
   * Applies a change and returns the state of the year. Checks the year first, so that a refused call changes nothing.
   */
  stateAfter(year: unknown = this.thisYear(), change?: (store: TaxStore) => unknown): TaxState {
    const taxYear = checkYear(year)
    change?.(this.store)
    return this.store.state(taxYear)
  }

  plan(profile: unknown): TaxPlanYear[] {
    return plan(this.taxpayer(profile), this.thisYear())
  }

  curve(profile: unknown, range: { from?: unknown; to?: unknown; step?: unknown }): TaxCurveResult {
    const step = validNumber(range.step, (won) => won >= CURVE.leastStep) ?? CURVE.step
    const from = validNumber(range.from, (won) => won >= 0) ?? CURVE.from
    // Needs `from` and `step` settled first. An end at or below the start is replaced: from
    // 5,000,000 with step 50,000, the curve ends at 8,000,000.
    const to = validNumber(range.to, (won) => won > from) ?? from + CURVE.steps * step
    return curve(this.taxpayer(profile), from, to, step, this.thisYear())
  }

  private taxpayer(profile: unknown) {
    return taxpayerOf(checkProfile(profile, this.industries), this.industries)
  }

  private thisYear(): number {
    return new Date(this.core.clock.now()).getFullYear()
  }
}

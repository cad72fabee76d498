/*
 * Sums up one year of the ledger and estimates its tax. Confirmed incomes give the revenue so far,
 * the monthly contract fills the freelance months still to come, and `yearFor` computes the
 * options from both. `withPaidTax` then replaces the assumed withholding on confirmed revenue by
 * the real one and takes off prepayments. Nothing is stored or read here, and the current time is
 * passed in.
 */
import type { TaxIncomeLine, TaxPayment, TaxPlanYear, TaxProfile, TaxSummary } from '@pelmoria/contract'
import { freelanceMonthsIn } from '../estimate/months'
import { booksThresholdOf, profilePrevRevenue, type Taxpayer, yearFor } from '../estimate/plan'
import { line, WITHHOLDING } from '../estimate/settlement'
import { LINE_LABEL } from '../texts'

interface LedgerYear {
  year: number
  taxpayer: Taxpayer | null
  incomes: TaxIncomeLine[]
  payments: TaxPayment[]
  /** The confirmed revenue of the year before. */
  recordedBefore: number
}

const sum = <Key extends string>(lines: Record<Key, number>[], key: Key) =>
  lines.reduce((total, line) => total + line[key], 0)

/** How many freelance months of the year remain, without those that already have a confirmed income. */
const monthsToCome = (profile: TaxProfile, year: number, confirmed: TaxIncomeLine[], now: Date): number => {
  // A past year expects nothing more, even if some months have no income.
  if (year < now.getFullYear()) return 0
  // The current month still counts, and a future year starts in January. In April 2026 the months
  // 4 to 12 of 2026 remain.
  const first = year === now.getFullYear() ? now.getMonth() + 1 : 1
  // One confirmed income of any size replaces the whole contract amount of its month.
  const entered = new Set(confirmed.map(({ date }) => Number(date.slice(5, 7))))
  return freelanceMonthsIn(profile, year).filter((month) => month >= first && !entered.has(month)).length
}

/**
 * Corrects the tax still to pay. The estimate assumes that 3.3% of the whole revenue was withheld, but foreign clients
 * withhold nothing, and a prepayment in November reduces what is due in May.
 */
const withPaidTax = (
  estimate: TaxPlanYear | null,
  { revenue, withheld }: Pick<TaxSummary, 'revenue' | 'withheld'>,
  prepaid: number,
): TaxPlanYear | null => {
  if (!estimate) return null
  // Negative if less was withheld than assumed. For 10,000,000 from abroad with nothing withheld
  // it is -330,000, which raises the amount due by 330,000. Revenue still to come keeps the
  // assumed share.
  const more = withheld - Math.round(revenue * WITHHOLDING)
  const options = estimate.options.map((option) => ({
    ...option,
    lines: option.lines.flatMap((one) => {
      // The prepayment is inserted right after the corrected line, and the others keep their
      // places.
      if (one.key !== 'withheld') return [one]
      const corrected = { ...one, amount: one.amount + more }
      return prepaid > 0 ? [corrected, line('interim', LINE_LABEL.interim, prepaid)] : [corrected]
    }),
    withheld: option.withheld + more,
    due: option.due - more - prepaid,
  }))
  return { ...estimate, options }
}

export const summary = (
  { year, taxpayer, incomes, payments, recordedBefore }: LedgerYear,
  now: Date,
): TaxSummary => {
  // Unconfirmed incomes add to their own count only, never to an amount.
  const confirmed = incomes.filter((line) => line.confirmed)
  const revenue = sum(confirmed, 'gross')
  const totals = {
    year,
    revenue,
    withheld: sum(confirmed, 'withheld'),
    paid: sum(payments, 'amount'),
    expectedRevenue: revenue,
    expected: null,
    booksThreshold: 0,
    unconfirmed: incomes.length - confirmed.length,
  }
  // Without a taxpayer there is no contract or industry to estimate from, so the plain totals are
  // the answer.
  if (!taxpayer) return totals

  const { profile, industry } = taxpayer
  const expectedRevenue = revenue + profile.monthlyContract * monthsToCome(profile, year, confirmed, now)
  // The larger value wins, so a ledger that holds only part of the year before doesn't lower its
  // revenue.
  const prevRevenue = Math.max(recordedBefore, profilePrevRevenue(profile, year))
  // `paid` counts payments of every kind, but only interim ones reduce the amount due.
  return {
    ...totals,
    expectedRevenue,
    expected: withPaidTax(
      yearFor(taxpayer, year, { revenue: expectedRevenue, prevRevenue }),
      totals,
      sum(
        payments.filter(({ kind }) => kind === 'interim'),
        'amount',
      ),
    ),
    booksThreshold: booksThresholdOf(industry, year),
  }
}

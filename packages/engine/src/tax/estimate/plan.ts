// Estimates for a profile: the ranked filing methods, the years around a retirement, and the net income by contract.
import type {
  Industry,
  TaxCurveResult,
  TaxOption,
  TaxPlanYear,
  TaxProfile,
  TaxYearKind,
} from '@pelmoria/contract'
import { RATES_YEAR } from '../industries/industry-row'
import type { Industries } from '../industries/industry-table'
import { TAX_COPY } from '../texts'
import { businessOf, ratesOf } from './business-income'
import { businessYear } from './business-year'
import { type BusinessFacts, methodsFor } from './filing-methods'
import { freelanceMonths, freelanceMonthsIn, parseRetire, retireOf } from './months'
import { retireYear } from './retire-year'
import { BOOKS_EXPENSE, BOOKS_FEE, rulesFor } from './rules'
import type { SettlementInput } from './settlement'

const MAX_CURVE_STEPS = 400

/** A profile with its industry. */
export interface Taxpayer {
  profile: TaxProfile
  industry: Industry
}

export const taxpayerOf = (profile: TaxProfile, industries: Industries): Taxpayer => {
  const industry = industries.industry(profile.industry)
  if (!industry) throw new Error(TAX_COPY.noIndustry)
  return { profile, industry }
}

/**
 * The previous year's revenue: as entered, or else computed from the contract. After a retirement it is always
 * computed.
 */
export const profilePrevRevenue = (profile: TaxProfile, year: number): number =>
  (retireOf(profile) ? undefined : profile.prevYearRevenue) ??
  profile.monthlyContract * freelanceMonthsIn(profile, year - 1).length

/** The yearly revenue from which double-entry books are required. 0 for professionals, who always need them. */
export const booksThresholdOf = ({ professional, booksGroup }: Industry, year: number): number =>
  professional ? 0 : rulesFor(year).booksThreshold[booksGroup]

const yearOptions = (
  { profile, industry }: Taxpayer,
  { year, kind, ...facts }: BusinessFacts & { year: number; kind: TaxYearKind },
  build: (input: SettlementInput) => TaxOption = (input) => businessYear({ ...input, kind }),
): TaxPlanYear => {
  const { revenue } = facts
  const rules = rulesFor(year)
  const rates = ratesOf(rules, industry, profile.rates)
  const { methods, double, penalty, notes } = methodsFor(rules, industry, facts)
  const { booksExpenseRate: booksRate = BOOKS_EXPENSE, booksFee = BOOKS_FEE } = profile
  const common = [
    ...(year === RATES_YEAR ? [] : [TAX_COPY.ratesYear(year, RATES_YEAR)]),
    ...rules.carried.map((what) => TAX_COPY.carried(year, what)),
    TAX_COPY.noProperty,
    ...notes,
  ]
  const options = methods.map((method) => {
    const business = businessOf(method, revenue, rates, rules, { double, penalty, booksRate, booksFee })
    const assumptions = [...common]
    if (method === 'standard' || method === 'standard-half') assumptions.push(TAX_COPY.noMainExpense)
    if (business.penalty) assumptions.push(TAX_COPY.penalty)
    return build({ year, revenue, business, rules, people: profile, assumptions })
  })
  return { year, kind, options: options.sort((a, b) => b.net - a.net) }
}

/**
 * The estimate for a year; null before the year in which the person leaves the salaried job. The overrides replace
 * values of the profile.
 */
export const yearFor = (
  taxpayer: Taxpayer,
  year: number,
  overrides: { revenue?: number; prevRevenue?: number } = {},
): TaxPlanYear | null => {
  const { profile } = taxpayer
  const retirement = retireOf(profile)
  if (retirement && year < retirement.year) return null
  const revenue = overrides.revenue ?? profile.monthlyContract * freelanceMonthsIn(profile, year).length

  if (retirement?.year === year) {
    return yearOptions(taxpayer, { year, kind: 'retire', revenue, isNew: true, prevRevenue: 0 }, (input) =>
      retireYear({
        ...input,
        annualSalary: profile.annualSalary ?? 0,
        lastMonth: retirement.month,
        leaveDays: profile.leaveDays ?? 0,
        businessMonths: freelanceMonths(profile, retirement),
        assumptions: [TAX_COPY.retireMonth, TAX_COPY.noRegionalHealth, ...input.assumptions],
      }),
    )
  }
  const kind = retirement?.year === year - 1 ? 'second' : 'steady'
  const implied = retirement ? profilePrevRevenue(profile, year) : (profile.prevYearRevenue ?? revenue)
  return yearOptions(taxpayer, {
    year,
    kind,
    revenue,
    isNew: false,
    prevRevenue: overrides.prevRevenue ?? implied,
  })
}

/** The year of the retirement and the two years after it. Without a retirement, only the year `now`. */
export const plan = (taxpayer: Taxpayer, now: number): TaxPlanYear[] => {
  const first = retireOf(taxpayer.profile)?.year
  const years = first === undefined ? [now] : [first, first + 1, first + 2]
  return years.flatMap((year) => yearFor(taxpayer, year) ?? [])
}

/**
 * The monthly net income for each monthly contract amount from `from` to `to`, in an ordinary year: two years after the
 * retirement or after `now`.
 */
export const curve = (
  taxpayer: Taxpayer,
  from: number,
  to: number,
  step: number,
  now: number,
): TaxCurveResult => {
  const year = (parseRetire(taxpayer.profile.retireDate)?.year ?? now) + 2
  const steps = Math.min(Math.floor((to - from) / Math.max(step, 1)), MAX_CURVE_STEPS)
  const points: TaxCurveResult['points'] = []
  for (let index = 0; index <= steps; index++) {
    const monthly = from + index * step
    const revenue = monthly * 12
    const [best] = yearOptions(taxpayer, {
      year,
      kind: 'steady',
      revenue,
      isNew: false,
      prevRevenue: revenue,
    }).options
    if (best) points.push({ monthly, net: Math.round(best.net / 12), method: best.method })
  }
  return { points, booksThreshold: booksThresholdOf(taxpayer.industry, year) }
}

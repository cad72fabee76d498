// The figures of the tax law. Amounts are in won and rates are fractions; nothing is rounded.
import type { IndustryGroup } from '@pelmoria/contract'
import { CARRIED } from '../texts'

type ByGroup = Record<IndustryGroup, number>
/** The highest monthly income that the pension premium is computed from, valid from a month (YYYY-MM) on. */
type PensionCap = { from: string; cap: number }

export interface TaxRules {
  year: number
  brackets: readonly { upTo: number; rate: number }[]
  /** The local income tax, as a share of the national one. */
  localRate: number
  /** The deduction for the person, and again for each dependent. */
  basicDeduction: number
  extraDeduction: {
    senior: number
    disabled: number
    woman: number
    singleParent: number
    womanIncomeMax: number
  }
  standardCredit: { wage: number; business: number }
  /** An employee pays half of the pension and health rates. */
  pension: { rate: number; caps: readonly [PensionCap, ...PensionCap[]] }
  /** Long-term care is a share of the health premium. */
  health: { rate: number; ltcOfHealth: number }
  employment: number
  /** From this revenue the simple rate is not allowed, and the next year needs double-entry books. */
  booksThreshold: ByGroup
  /** The simple rate is allowed if the previous year's revenue was below this. */
  simplePrevThreshold: ByGroup
  simpleOverFrom: number
  /** The income by the standard rate is at most this multiple of the income by the simple rates. */
  ratioCap: { simple: number; double: number }
  /** The penalty for keeping no books, as a share of the computed tax. */
  noBooksPenalty: number
  /** Without books there is still no penalty if the previous year's revenue was below this. */
  smallBusinessBelow: number
  /** Figures that were copied from an earlier year, since this year's were not published yet. */
  carried: readonly string[]
}

const R2026: TaxRules = {
  year: 2026,
  brackets: [
    { upTo: 14_000_000, rate: 0.06 },
    { upTo: 50_000_000, rate: 0.15 },
    { upTo: 88_000_000, rate: 0.24 },
    { upTo: 150_000_000, rate: 0.35 },
    { upTo: 300_000_000, rate: 0.38 },
    { upTo: 500_000_000, rate: 0.4 },
    { upTo: 1_000_000_000, rate: 0.42 },
    { upTo: Number.POSITIVE_INFINITY, rate: 0.45 },
  ],
  localRate: 0.1,
  basicDeduction: 1_500_000,
  extraDeduction: {
    senior: 1_000_000,
    disabled: 2_000_000,
    woman: 500_000,
    singleParent: 1_000_000,
    womanIncomeMax: 30_000_000,
  },
  standardCredit: { wage: 130_000, business: 70_000 },
  pension: {
    rate: 0.095,
    caps: [
      { from: '2026-01', cap: 6_370_000 },
      { from: '2026-07', cap: 6_590_000 },
    ],
  },
  health: { rate: 0.0719, ltcOfHealth: 0.1314 },
  employment: 0.009,
  booksThreshold: { 가: 300_000_000, 나: 150_000_000, 다: 75_000_000 },
  simplePrevThreshold: { 가: 60_000_000, 나: 36_000_000, 다: 24_000_000 },
  simpleOverFrom: 40_000_000,
  ratioCap: { simple: 2.8, double: 3.4 },
  noBooksPenalty: 0.2,
  smallBusinessBelow: 48_000_000,
  carried: [],
}

const R2027: TaxRules = {
  ...R2026,
  year: 2027,
  pension: { rate: 0.1, caps: [{ from: '2027-01', cap: 6_590_000 }] },
  carried: [CARRIED.insuranceRates, CARRIED.pensionCapFromJuly2027],
}

const R2028: TaxRules = {
  ...R2027,
  year: 2028,
  pension: { rate: 0.105, caps: [{ from: '2028-01', cap: 6_590_000 }] },
  carried: [CARRIED.insuranceRates, CARRIED.pensionCap],
}

const BY_YEAR = new Map([R2026, R2027, R2028].map((rules) => [rules.year, rules]))
const LAST = R2028

/**
 * For a person who keeps books: the assumed expenses as a share of the revenue, and an accountant's yearly fee. The
 * profile can replace both.
 */
export const BOOKS_EXPENSE = 0.05
export const BOOKS_FEE = 800_000

/** A year without its own rules uses those of the nearest year. */
export const rulesFor = (year: number): TaxRules => {
  const own = BY_YEAR.get(year)
  if (own) return own
  const nearest = year > LAST.year ? LAST : R2026
  return { ...nearest, year, carried: [...nearest.carried, CARRIED.everything(nearest.year)] }
}

export const pensionCap = ({ pension: { caps } }: TaxRules, month: string): number =>
  (caps.findLast(({ from }) => from <= month) ?? caps[0]).cap

export const wageDeduction = (totalPay: number): number => {
  if (totalPay <= 5_000_000) return totalPay * 0.7
  if (totalPay <= 15_000_000) return 3_500_000 + (totalPay - 5_000_000) * 0.4
  if (totalPay <= 45_000_000) return 7_500_000 + (totalPay - 15_000_000) * 0.15
  if (totalPay <= 100_000_000) return 12_000_000 + (totalPay - 45_000_000) * 0.05
  return Math.min(14_750_000 + (totalPay - 100_000_000) * 0.02, 20_000_000)
}

const wageCreditCap = (totalPay: number): number => {
  if (totalPay <= 33_000_000) return 740_000
  if (totalPay <= 70_000_000) return Math.max(740_000 - (totalPay - 33_000_000) * 0.008, 660_000)
  if (totalPay <= 120_000_000) return Math.max(660_000 - (totalPay - 70_000_000) * 0.5, 500_000)
  return Math.max(500_000 - (totalPay - 120_000_000) * 0.5, 200_000)
}

/** `wageTax` is the share of the computed tax for the wages. */
export const wageCredit = (wageTax: number, totalPay: number): number => {
  const credit = wageTax <= 1_300_000 ? wageTax * 0.55 : 715_000 + (wageTax - 1_300_000) * 0.3
  return Math.min(credit, wageCreditCap(totalPay))
}

import type { Industry, RateSet, TaxMethod, TaxProfile } from '@pelmoria/contract'
import { TAX_COPY } from '../texts'
import type { TaxRules } from './rules'

/** The business income for one filing method. */
export interface BusinessIncome {
  method: TaxMethod
  label: string
  /** The revenue less the expenses that the method allows. */
  income: number
  /** The accountant's fee for keeping books. */
  fee: number
  /** Whether there is a penalty for keeping no books. */
  penalty: boolean
}

interface BusinessOptions {
  /** Whether double-entry books are required. */
  double: boolean
  penalty: boolean
  booksRate: number
  booksFee: number
}

/** The industry's expense rates, each replaced by the person's own where given. */
export const ratesOf = (rules: TaxRules, industry: Industry, own: TaxProfile['rates'] = {}): RateSet => {
  const simple = own.simple ?? industry.simple
  return {
    simple,
    simpleOver: own.simpleOver ?? industry.simpleOver ?? simple,
    overFrom: own.overFrom ?? rules.simpleOverFrom,
    standard: own.standard ?? industry.standard,
  }
}

const simpleIncome = (revenue: number, { simple, simpleOver, overFrom }: RateSet): number =>
  Math.min(revenue, overFrom) * (1 - simple) + Math.max(revenue - overFrom, 0) * (1 - simpleOver)

/**
 * The income by the standard expense rate, with an upper limit derived from the simple rate. `half`, for businesses
 * that must keep double-entry books: only half of the standard rate counts.
 */
const standardIncome = (revenue: number, rates: RateSet, { ratioCap }: TaxRules, half: boolean): number =>
  Math.min(
    revenue * (1 - (half ? rates.standard / 2 : rates.standard)),
    simpleIncome(revenue, rates) * (half ? ratioCap.double : ratioCap.simple),
  )

export const businessOf = (
  method: TaxMethod,
  revenue: number,
  rates: RateSet,
  rules: TaxRules,
  { double, penalty, booksRate, booksFee }: BusinessOptions,
): BusinessIncome => {
  switch (method) {
    case 'simple':
      return {
        method,
        label: TAX_COPY.method[method],
        income: simpleIncome(revenue, rates),
        fee: 0,
        penalty: false,
      }
    case 'standard':
    case 'standard-half': {
      const income = standardIncome(revenue, rates, rules, method === 'standard-half')
      return { method, label: TAX_COPY.method[method], income, fee: 0, penalty }
    }
    case 'books': {
      const label = double ? TAX_COPY.booksDouble : TAX_COPY.booksSimple
      const income = Math.max(revenue * (1 - booksRate) - booksFee, 0)
      return { method, label, income, fee: booksFee, penalty: false }
    }
  }
}

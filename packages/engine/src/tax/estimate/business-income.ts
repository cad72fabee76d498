import type { Industry, RateSet, TaxMethod, TaxProfile } from '@pelmoria/contract'
import { TAX_COPY } from '../texts'
import type { TaxRules } from './rules'

/** The business side of one way to file. */
export interface BusinessIncome {
  method: TaxMethod
  label: string
  /** The revenue less the expenses that the method allows. */
  income: number
  /** For keeping the books. */
  fee: number
  /** For keeping none. */
  penalty: boolean
}

interface BusinessOptions {
  /** Double-entry books are due. */
  double: boolean
  penalty: boolean
  booksRate: number
  booksFee: number
}

/** The industry's rates, with the person's own in their place. */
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

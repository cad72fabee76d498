import type { TaxPlanYear } from './estimate'
import type { TaxProfile } from './profile'

export const PAYMENT_KINDS = ['pension', 'health', 'income-tax', 'interim', 'other'] as const
export type PaymentKind = (typeof PAYMENT_KINDS)[number]

/** Money received. Dates are YYYY-MM-DD, amounts whole won. */
export interface TaxIncomeFields {
  date: string
  payer: string
  gross: number
  withheld: number
  memo: string
}

export interface TaxIncomeLine extends TaxIncomeFields {
  id: string
  source: 'manual' | 'ai'
  /** False for a line that an agent added. It counts in no total until the person confirms it. */
  confirmed: boolean
}

/** A payment of insurance or tax. */
export interface TaxPayment {
  id: string
  date: string
  kind: PaymentKind
  amount: number
  memo: string
}

export interface TaxSummary {
  year: number
  /** `revenue` and `withheld` count only confirmed lines. */
  revenue: number
  withheld: number
  paid: number
  /** `revenue` plus the monthly contract amount for each remaining month without a confirmed income. */
  expectedRevenue: number
  /** Null without a profile, and for years before the person left their job. */
  expected: TaxPlanYear | null
  /**
   * Double-entry books are required from this revenue on. 0 for professional industries, which always need them, and
   * without a profile.
   */
  booksThreshold: number
  /** The number of lines that the person has not confirmed. */
  unconfirmed: number
}

/** One year of the ledger. */
export interface TaxState {
  profile: TaxProfile | null
  year: number
  incomes: TaxIncomeLine[]
  payments: TaxPayment[]
  summary: TaxSummary
}

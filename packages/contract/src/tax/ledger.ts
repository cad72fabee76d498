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
  /** An agent's line counts in no total until the person has confirmed it. */
  confirmed: boolean
}

/** Insurance or tax paid. */
export interface TaxPayment {
  id: string
  date: string
  kind: PaymentKind
  amount: number
  memo: string
}

export interface TaxSummary {
  year: number
  /** Of the confirmed lines, as is `withheld`. */
  revenue: number
  withheld: number
  paid: number
  /** With the monthly contract for each month still to come. */
  expectedRevenue: number
  /** None without a profile, and before the year of the retirement. */
  expected: TaxPlanYear | null
  /** The revenue from which double-entry books are compulsory; 0 without a profile and for a professional. */
  booksThreshold: number
  /** How many lines wait for the person. */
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

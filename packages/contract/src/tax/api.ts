import type { TaxCurveResult, TaxPlanYear } from './estimate'
import type { IndustrySearch } from './industry'
import type { TaxIncomeFields, TaxIncomeLine, TaxPayment, TaxState } from './ledger'
import type { TaxProfile } from './profile'

/** The year to return; the current one by default. A ledger line belongs to the year of its own date. */
type InYear = { year?: number }

export interface TaxMethods {
  'tax.state': (p: InYear) => TaxState
  'tax.setProfile': (p: InYear & { profile: TaxProfile }) => TaxState
  'tax.saveIncome': (p: InYear & { income: TaxIncomeFields & { id?: string } }) => TaxState
  'tax.confirmIncome': (p: InYear & { id: string }) => TaxState
  'tax.removeIncome': (p: InYear & { id: string }) => TaxState
  /** Adds a removed line of an agent again. If the person had not confirmed it, it still waits for that. */
  'tax.restoreAiIncome': (
    p: InYear & { income: TaxIncomeFields & Pick<TaxIncomeLine, 'confirmed'> },
  ) => TaxState
  'tax.savePayment': (p: InYear & { payment: Omit<TaxPayment, 'id'> & { id?: string } }) => TaxState
  'tax.removePayment': (p: InYear & { id: string }) => TaxState
  'tax.plan': (p: { profile: TaxProfile }) => { years: TaxPlanYear[] }
  'tax.industries': (p: { query: string }) => IndustrySearch
  'tax.curve': (p: { profile: TaxProfile; from?: number; to?: number; step?: number }) => TaxCurveResult
}

export interface TaxEvents {
  'tax.changed': object
}

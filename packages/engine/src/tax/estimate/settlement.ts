// What the computations for a business year and a retirement year share.
import type { TaxOption, TaxOptionLine, TaxProfile } from '@pelmoria/contract'
import { TAX_COPY } from '../texts'
import type { BusinessIncome } from './business-income'
import { pensionCap, type TaxRules } from './rules'

/** The share that clients in Korea withhold from every payment to a freelancer. */
export const WITHHOLDING = 0.033

type Household = Pick<TaxProfile, 'dependents' | 'seniors' | 'disabled' | 'woman' | 'singleParent'>

export interface SettlementInput {
  year: number
  revenue: number
  business: BusinessIncome
  rules: TaxRules
  people: Household
  assumptions: string[]
}

/** The income tax on the tax base. */
export const progressive = (base: number, brackets: TaxRules['brackets']): number => {
  let tax = 0
  let below = 0
  for (const { upTo, rate } of brackets) {
    if (base <= below) break
    tax += (Math.min(base, upTo) - below) * rate
    below = upTo
  }
  return tax
}

export const personalDeduction = (
  { basicDeduction, extraDeduction: extra }: TaxRules,
  { dependents = 0, seniors = 0, disabled = 0, woman, singleParent }: Household,
  income: number,
): number => {
  const byCount = basicDeduction * (1 + dependents) + extra.senior * seniors + extra.disabled * disabled
  if (singleParent) return byCount + extra.singleParent
  return woman && income <= extra.womanIncomeMax ? byCount + extra.woman : byCount
}

/** The income that the pension premium is computed from: the monthly income up to the cap, for all months (YYYY-MM). */
export const pensionable = (rules: TaxRules, monthly: number, months: readonly string[]): number =>
  months.reduce((sum, month) => sum + Math.min(monthly, pensionCap(rules, month)), 0)

/** The pension premium of a self-employed person whose income is spread over the months. */
export const regionalPension = (rules: TaxRules, income: number, months: readonly string[]): number =>
  months.length === 0 ? 0 : pensionable(rules, income / months.length, months) * rules.pension.rate

/** Adding 0 turns the -0 of a tiny refund into 0. */
const wholeWon = (amount: number) => Math.round(amount) + 0

export const line = (key: string, label: string, amount: number, note?: string): TaxOptionLine => ({
  key,
  label,
  amount: wholeWon(amount),
  ...(note && { note }),
})

type Figures = Pick<TaxOption, 'kind' | 'wage' | 'lines' | 'tax' | 'withheld' | 'insurance'>

/** The result of a computation, with rounded amounts. */
export const toOption = (
  { year, revenue, business: { method, label, fee }, assumptions }: SettlementInput,
  { kind, wage, lines, tax, withheld, insurance }: Figures,
): TaxOption => ({
  year,
  kind,
  method,
  label,
  revenue: wholeWon(revenue),
  wage: wholeWon(wage),
  lines: fee === 0 ? lines : [...lines, line('fee', TAX_COPY.booksFee, fee)],
  tax: wholeWon(tax),
  withheld: wholeWon(withheld),
  due: wholeWon(tax - withheld),
  insurance: wholeWon(insurance),
  net: wholeWon(wage + revenue - insurance - tax - fee),
  assumptions,
})

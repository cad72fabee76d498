/*
 * Turns one method's business income into a full tax option. Contributions are computed first,
 * then the deductions give the base, the brackets give the tax, and `toOption` gets the lines with
 * the totals.
 */
import type { TaxOption, TaxYearKind } from '@pelmoria/contract'
import { LINE_LABEL, TAX_COPY } from '../texts'
import { monthsOf } from './months'
import {
  line,
  personalDeduction,
  progressive,
  regionalPension,
  type SettlementInput,
  toOption,
  WITHHOLDING,
} from './settlement'

/** Computes the tax of a year with only business income. */
export const businessYear = (input: SettlementInput & { kind: TaxYearKind }): TaxOption => {
  const { year, kind, revenue, business, rules, people } = input
  const books = business.method === 'books'

  // Both contributions start from the business income before any deduction, so the health
  // deduction below does not lower them.
  const pension = regionalPension(rules, business.income, monthsOf(year, 1, 12))
  const health = business.income * rules.health.rate * (1 + rules.health.ltcOfHealth)
  const income = books ? Math.max(business.income - health, 0) : business.income
  const personal = personalDeduction(rules, people, income)
  const base = Math.max(income - personal - pension, 0)
  const computed = progressive(base, rules.brackets)
  // The penalty is taken from the tax before the credit and added after it, so the credit cannot
  // absorb it. With the 2026 figures, a computed tax of 1,000,000 gives (930,000 + 200,000) * 1.1
  // = 1,243,000.
  const penalty = business.penalty ? computed * rules.noBooksPenalty : 0
  const tax = (Math.max(computed - rules.standardCredit.business, 0) + penalty) * (1 + rules.localRate)
  const withheld = revenue * WITHHOLDING

  const lines = [
    line('revenue', LINE_LABEL.revenue, revenue),
    line('income', LINE_LABEL.income(business.label), income),
    line('pension', LINE_LABEL.pension, pension),
    line('health', LINE_LABEL.health, health, books ? TAX_COPY.healthExpense : undefined),
    line('personal', TAX_COPY.personal, personal),
    line('base', LINE_LABEL.base, base),
    line('tax', LINE_LABEL.tax, tax),
    line('withheld', LINE_LABEL.withheld, withheld),
  ]
  const assumptions = books ? [...input.assumptions, TAX_COPY.healthExpense] : input.assumptions
  return toOption(
    { ...input, assumptions },
    { kind, wage: 0, lines, tax, withheld, insurance: pension + health },
  )
}

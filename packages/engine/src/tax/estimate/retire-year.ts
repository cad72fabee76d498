import type { TaxOption } from '@pelmoria/contract'
import { LINE_LABEL, TAX_COPY } from '../texts'
import { monthsOf } from './months'
import { type TaxRules, wageCredit, wageDeduction } from './rules'
import {
  line,
  pensionable,
  personalDeduction,
  progressive,
  regionalPension,
  type SettlementInput,
  toOption,
  WITHHOLDING,
} from './settlement'

const PAID_HOURS_A_MONTH = 209
const HOURS_A_DAY = 8

interface RetireInput extends SettlementInput {
  annualSalary: number
  /** The month of the retirement. Its salary is paid in full. */
  lastMonth: number
  leaveDays: number
  businessMonths: readonly string[]
}

interface WageEarner {
  /** The income less the personal deductions and the pension contributions. */
  taxable: number
  /** Health, long-term care and employment insurance. */
  premiums: number
  wage: number
  /** The wages' share of the income. */
  wageShare: number
  /** Whether there is a penalty for keeping no books. */
  penalty: boolean
}

/** A wage earner can either deduct the premiums or take the standard credit. Returns the cheaper choice. */
const cheaperWay = (rules: TaxRules, { taxable, premiums, wage, wageShare, penalty }: WageEarner) => {
  const taxWith = (label: string, deducted: number, standardCredit: number) => {
    const base = Math.max(taxable - deducted, 0)
    const computed = progressive(base, rules.brackets)
    const credit = wageCredit(computed * wageShare, wage)
    const added = penalty ? computed * (1 - wageShare) * rules.noBooksPenalty : 0
    const tax = (Math.max(computed - credit - standardCredit, 0) + added) * (1 + rules.localRate)
    return { label, base, credit, tax }
  }
  const withInsurance = taxWith(LINE_LABEL.baseWithInsurance, premiums, 0)
  const withCredit = taxWith(LINE_LABEL.baseWithStandardCredit, 0, rules.standardCredit.wage)
  return withCredit.tax < withInsurance.tax ? withCredit : withInsurance
}

/** Computes the tax of the year of a retirement: wages until its month, and business income. */
export const retireYear = (input: RetireInput): TaxOption => {
  const { year, annualSalary, lastMonth, leaveDays, revenue, businessMonths, business, rules, people } = input

  const monthlyPay = annualSalary / 12
  const leavePay = (monthlyPay / PAID_HOURS_A_MONTH) * HOURS_A_DAY * leaveDays
  const wage = monthlyPay * lastMonth + leavePay
  const employeePension =
    (pensionable(rules, monthlyPay, monthsOf(year, 1, lastMonth)) * rules.pension.rate) / 2
  const health = (wage * rules.health.rate) / 2
  const premiums = health + health * rules.health.ltcOfHealth + wage * rules.employment
  const pension = regionalPension(rules, business.income, businessMonths)

  const wageIncome = wage - wageDeduction(wage)
  const income = wageIncome + business.income
  const personal = personalDeduction(rules, people, income)
  const { label, base, credit, tax } = cheaperWay(rules, {
    taxable: income - personal - employeePension - pension,
    premiums,
    wage,
    wageShare: income > 0 ? wageIncome / income : 0,
    penalty: business.penalty,
  })
  // The employer withholds tax for the wages only.
  const withheldWage = cheaperWay(rules, {
    taxable: wageIncome - personalDeduction(rules, people, wageIncome) - employeePension,
    premiums,
    wage,
    wageShare: 1,
    penalty: false,
  }).tax
  const withheldBusiness = revenue * WITHHOLDING

  return toOption(input, {
    kind: 'retire',
    wage,
    lines: [
      line('wage', LINE_LABEL.wage, wage),
      line('leavePay', LINE_LABEL.leavePay, leavePay),
      line('employeeInsurance', LINE_LABEL.employeeInsurance, employeePension + premiums),
      line('revenue', LINE_LABEL.revenue, revenue),
      line('income', LINE_LABEL.income(business.label), business.income),
      line('pension', LINE_LABEL.pension, pension),
      line('personal', TAX_COPY.personal, personal),
      line('base', label, base),
      line('credit', LINE_LABEL.credit, credit),
      line('tax', LINE_LABEL.tax, tax),
      line('withheldWage', LINE_LABEL.withheldWage, withheldWage, TAX_COPY.wageWithholding),
      line('withheld', LINE_LABEL.withheld, withheldBusiness),
    ],
    tax,
    withheld: withheldWage + withheldBusiness,
    insurance: employeePension + premiums + pension,
  })
}

/*
 * Pins the estimate's figures in won for 2026, from single steps such as the brackets up to whole
 * business and retirement years. The full-year tests share one chain: `business` finds the income
 * by a method, `input` adds the year and an empty household, and `steady` or `retired` runs the
 * computation. Nearly all expected amounts are literals, so a changed rule for 2026 shows up here
 * as a changed number.
 */
import type { RateSet, TaxMethod, TaxOption } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { BUILT_IN_ROWS } from '../industries/built-in-rows'
import { IndustryTable } from '../industries/industry-table'
import { businessOf, ratesOf } from './business-income'
import { businessYear } from './business-year'
import { monthsOf } from './months'
import { taxpayerOf } from './plan'
import { retireYear } from './retire-year'
import { rulesFor } from './rules'
import { line, personalDeduction, progressive, regionalPension } from './settlement'

const rules = rulesFor(2026)
const RATES: RateSet = { simple: 0.641, simpleOver: 0.497, overFrom: 40_000_000, standard: 0.175 }

/**
 * The penalty is on by default. `input` may pass undefined for it, which selects this default as
 * well.
 */
const business = (method: TaxMethod, revenue: number, rates = RATES, penalty = true) =>
  businessOf(method, revenue, rates, rules, { double: false, penalty, booksRate: 0.05, booksFee: 800_000 })
const input = (method: TaxMethod, revenue: number, penalty?: boolean) => ({
  year: 2026,
  revenue,
  business: business(method, revenue, RATES, penalty),
  rules,
  people: {},
  assumptions: [],
})
const steady = (method: TaxMethod, revenue: number) =>
  businessYear({ ...input(method, revenue), kind: 'steady' })
const retired = (method: TaxMethod, penalty?: boolean) =>
  retireYear({
    ...input(method, 24_000_000, penalty),
    annualSalary: 48_000_000,
    lastMonth: 6,
    leaveDays: 5,
    businessMonths: monthsOf(2026, 7, 12),
  })
/**
 * Looks amounts up by key, so the tests don't depend on the order of the lines.
 */
const amounts = ({ lines }: TaxOption) => Object.fromEntries(lines.map(({ key, amount }) => [key, amount]))

test('the brackets', () => {
  // Each base after 0 adds one more bracket: 840,000 is 6 % of 14 million, 36 million more at 15 %
  // add 5,400,000, and 38 million more at 24 % add 9,120,000.
  const taxes = [0, 14_000_000, 50_000_000, 88_000_000].map((base) =>
    Math.round(progressive(base, rules.brackets)),
  )
  expect(taxes).toEqual([0, 840_000, 6_240_000, 15_360_000])
})

// One person counts 1,500,000. A single parent gets 1,000,000 on top and not the woman's 500,000
// as well, which ends one won above an income of 30 million. The last case is 4,500,000 for three
// people plus 4,000,000 for the seniors and the disabled person.
test.each([
  [{ singleParent: true, woman: true, dependents: 1 }, 0, 4_000_000],
  [{ woman: true }, 30_000_000, 2_000_000],
  [{ woman: true }, 30_000_001, 1_500_000],
  [{ dependents: 2, seniors: 2, disabled: 1 }, 0, 8_500_000],
])('%j with an income of %i deducts %i', (people, income, deduction) =>
  expect(personalDeduction(rules, people, income)).toBe(deduction),
)

// 940926 keeps the second rate of its table row, while 011001 takes the person's own rate for
// both.
test.each([
  ['011001', 0.5],
  ['940926', 0.502],
])('an own simple rate gives industry %s the second rate %f', (code, simpleOver) => {
  const { industry } = taxpayerOf({ industry: code, monthlyContract: 0 }, new IndustryTable(BUILT_IN_ROWS))
  expect(ratesOf(rules, industry, { simple: 0.5 })).toMatchObject({ simple: 0.5, simpleOver })
})

/**
 * With a simple rate of 90 %, the limit derived from the simple income falls below the income by
 * the standard rate, so the limit decides.
 */
const CAPPED = { ...RATES, simple: 0.9, simpleOver: 0.9, standard: 0.1 }
// The simple case deducts 64.1 % of the first 40 million and 49.7 % of the other 20 million,
// together 35,580,000. The capped cases multiply the simple income of 6 million by 2.8 and by 3.4.
// With RATES the half standard rate of 8.75 % stays under its limit. For books the fee exceeds the
// revenue, and the income stops at 0.
test.each<[TaxMethod, number, RateSet, number]>([
  ['simple', 60_000_000, RATES, 24_420_000],
  ['standard', 60_000_000, CAPPED, 16_800_000],
  ['standard-half', 60_000_000, CAPPED, 20_400_000],
  ['standard-half', 60_000_000, RATES, 54_750_000],
  ['books', 500_000, RATES, 0],
])('the income by "%s" of %i', (method, revenue, rates, income) =>
  expect(business(method, revenue, rates).income).toBeCloseTo(income),
)

test('the pension is capped month by month, and is none without months', () => {
  // 7,387,200 is 9.5 % of 77,760,000, the sum of the monthly limits, although the income is 120
  // million.
  expect(regionalPension(rules, 120_000_000, monthsOf(2026, 1, 12))).toBeCloseTo(7_387_200)
  expect(regionalPension(rules, 120_000_000, monthsOf(2026, 13, 12))).toBe(0)
})

test('a steady year by the standard rate, with the penalty', () => {
  const option = steady('standard', 60_000_000)
  // The base of 43,297,500 gives 5,234,625 by the brackets. The penalty makes it 6,281,550, then
  // 70,000 is taken off, and a tenth is added on top: 6,832,705.
  expect(option).toMatchObject({
    tax: 6_832_705,
    withheld: 1_980_000,
    due: 4_852_705,
    insurance: 8_729_209,
    net: 44_438_086,
  })
  expect(amounts(option)).toMatchObject({
    income: 49_500_000,
    pension: 4_702_500,
    health: 4_026_709,
    base: 43_297_500,
  })
  expect(amounts(option)).not.toHaveProperty('fee')
})

test('a steady year with books, whose fee is paid even without income', () => {
  const option = steady('books', 60_000_000)
  // The net is one won less than the rounded parts give, since `toOption` rounds it from the exact
  // amounts.
  expect(option).toMatchObject({ tax: 5_927_228, due: 3_947_228, insurance: 9_910_738, net: 43_362_033 })
  // The income is 60 million less 5 % expenses, the fee and the health premium. The pension is 9.5
  // % of 56,200,000, the income before that premium is deducted.
  expect(amounts(option)).toMatchObject({
    income: 51_628_262,
    pension: 5_339_000,
    health: 4_571_738,
    fee: 800_000,
  })
  expect(option.lines.filter(({ note }) => note).map(({ key }) => key)).toEqual(['health'])
  expect(steady('books', 500_000).net).toBe(-300_000)
})

test('a retirement year', () => {
  const option = retired('simple')
  // The withheld amount joins 247,873 from the wage and 792,000, which is 3.3 % of the business
  // revenue.
  expect(option).toMatchObject({
    wage: 24_765_550,
    tax: 1_191_600,
    withheld: 1_039_873,
    due: 151_727,
    insurance: 3_188_720,
    net: 44_385_230,
  })
  expect(amounts(option)).toMatchObject({
    leavePay: 765_550,
    employeeInsurance: 2_370_200,
    pension: 818_520,
    withheldWage: 247_873,
  })
  expect(option.lines.find(({ key }) => key === 'base')?.label).toBe('과세표준 (표준세액공제를 고름)')
})

test("in a retirement year the penalty falls on the business's share of the tax", () => {
  const [spared, penalised] = [retired('standard-half', false), retired('standard-half', true)]
  const { base = 0, income = 0 } = amounts(penalised)
  // The wage less its own deduction: 7,500,000 plus 15 % of the part above 15 million.
  const wageIncome = 24_765_550 - (7_500_000 + 0.15 * 9_765_550)
  const penalty = progressive(base, rules.brackets) * (income / (income + wageIncome)) * 0.2 * 1.1
  expect(amounts(spared).base).toBe(base)
  // The taxes, the base and the income are each rounded to whole won, so the difference can't
  // match exactly.
  expect(Math.abs(penalised.tax - spared.tax - penalty)).toBeLessThan(2)
})

test('halves are rounded upward', () =>
  expect([2.5, -2.5, -0.4].map((won) => line('', '', won).amount)).toEqual([3, -2, 0]))

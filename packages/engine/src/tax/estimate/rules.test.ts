/*
 * Checks the yearly figures and the wage formulas, mainly at the points where a rule changes: the
 * first and last years with own rules, the July pension cap, and the edges of the pay bands.
 */
import { expect, test } from 'vitest'
import { pensionCap, rulesFor, wageCredit, wageDeduction } from './rules'

const RATES = '건강보험·장기요양·고용보험 요율'

// 2025 borrows the 2026 rules, whose caps all start later, so the first cap applies. 2031 borrows
// from 2028 and adds that to the carried list.
test.each([
  [2025, 0.095, [6_370_000, 6_370_000, 6_370_000], ['2026년 규칙 전체']],
  [2026, 0.095, [6_370_000, 6_590_000, 6_590_000], []],
  [2027, 0.1, [6_590_000, 6_590_000, 6_590_000], [RATES, '국민연금 상한(2027년 7월 이후)']],
  [2031, 0.105, [6_590_000, 6_590_000, 6_590_000], [RATES, '국민연금 상한', '2028년 규칙 전체']],
])('the rules of %i', (year, rate, caps, carried) => {
  const rules = rulesFor(year)
  expect(rules).toMatchObject({ year, pension: { rate }, carried })
  expect(['06', '07', '12'].map((month) => pensionCap(rules, `${year}-${month}`))).toEqual(caps)
})

test.each([
  [5_000_000, 3_500_000],
  [15_000_000, 7_500_000],
  [45_000_000, 12_000_000],
  [100_000_000, 14_750_000],
  [362_500_000, 20_000_000],
  [900_000_000, 20_000_000],
])('a pay of %i has a deduction of %i', (pay, deduction) => expect(wageDeduction(pay)).toBeCloseTo(deduction))

// From the second row on, the cap decides: the formula gives 925,000, but a pay of 38,000,000
// allows 740,000 - 5,000,000 * 0.008 = 700,000.
test.each([
  [1_000_000, 30_000_000, 550_000],
  [2_000_000, 38_000_000, 700_000],
  [2_000_000, 50_000_000, 660_000],
  [2_000_000, 75_000_000, 500_000],
  [2_000_000, 125_000_000, 200_000],
])('a tax of %i on a pay of %i has a credit of %i', (tax, pay, credit) =>
  expect(wageCredit(tax, pay)).toBeCloseTo(credit),
)

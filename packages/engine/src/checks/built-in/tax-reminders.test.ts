/*
 * Runs the tax check against hand-made ledgers and compares the cards that it posts. Each case
 * gives the states of 2026 and 2025 and is run on two mornings with a shared memory. Every
 * expected text therefore has to appear exactly once.
 */
import type { TaxOption, TaxProfile, TaxState } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import type { CheckContext } from '../check-definition'
import check from './tax-reminders'

const PAYMENT = { id: '', date: '', memo: '' }
/**
 * The payment of 7 won has another kind and must not be counted. If it were, the amounts in the
 * cases would be off by 7.
 */
const state = (
  summary: Partial<TaxState['summary']>,
  profile: Partial<TaxProfile> | null = {},
): TaxState => ({
  profile: profile && { monthlyContract: 0, industry: '940926', ...profile },
  year: 0,
  incomes: [],
  payments: [
    { ...PAYMENT, kind: 'interim', amount: 100_000 },
    { ...PAYMENT, kind: 'other', amount: 7 },
  ],
  summary: {
    year: 0,
    paid: 0,
    unconfirmed: 0,
    revenue: 0,
    withheld: 0,
    expectedRevenue: 0,
    booksThreshold: 0,
    expected: null,
    ...summary,
  },
})
/** A year with this tax, of which 600,000 won are already paid. */
const taxed = (tax: number) =>
  state({
    revenue: 1,
    withheld: 300_000,
    expected: {
      year: 0,
      kind: 'retire',
      options: [{ tax, lines: [{ key: 'withheldWage', amount: 200_000 }] } as TaxOption],
    },
  })
/**
 * The reminder starts at 90 % of 75,000,000, which is 67,500,000. The cases take exactly this
 * value and one below it.
 */
const books = (expectedRevenue: number) => state({ expectedRevenue, booksThreshold: 75_000_000 })
const NO_AMOUNT = '2025년 종합소득세는 5월 31일까지 신고하고 내요. 참고용'

// With 200,000 + 300,000 + 100,000 won already paid, a tax of 1,834,567 leaves 1,234,567 to pay,
// and one of 480,000 gives 120,000 back. At 600,000 the balance is 0 and no amount is named.
test.each<[string, number, TaxState, TaxState | null, string[]]>([
  ['no profile', 5, state({}, null), taxed(0), []],
  ['no income', 5, state({}), state({}), []],
  ['more to pay', 5, state({}), taxed(1_834_567), ['약 1,234,567원을 더 내야']],
  ['a refund', 5, state({}), taxed(480_000), ['약 120,000원을 돌려받을']],
  ['all paid', 5, state({}), taxed(600_000), [NO_AMOUNT]],
  ['no estimate', 5, state({}), state({ revenue: 1 }), [NO_AMOUNT]],
  ['income by the profile', 5, state({}, { prevYearRevenue: 1 }), null, [NO_AMOUNT]],
  [
    'months after a retirement',
    11,
    state({}, { retireDate: '2025-06-30', annualSalary: 1 }),
    null,
    ['중간예납'],
  ],
  ['90 % of the threshold', 3, books(67_500_000), taxed(0), ['약 67,500,000원이에요. 75,000,000원을 넘으면']],
  ['89 % of it', 3, books(66_750_000), null, []],
])('%s, on two mornings of month %i', async (_, month, current, last, expected) => {
  const cards: string[] = []
  // The memory outlives both runs, so the second morning finds the key and posts nothing.
  const memory = new Set<string>()
  for (const day of [1, 2]) {
    const context: Partial<CheckContext> = {
      now: new Date(2026, month - 1, day, 9).getTime(),
      // Any year but 2026 gets the ledger of the year before.
      tax: async (year) => (year === 2026 ? current : last),
      post: (text) => cards.push(text),
      remembered: (key) => memory.has(key),
      remember: (key) => memory.add(key),
    }
    await check.run?.(context as CheckContext)
  }
  expect(cards).toEqual(expected.map((text) => expect.stringContaining(text)))
})

/*
 * Checks the estimates from profile to ranked options, mostly through `yearFor`, `plan` and
 * `curve`, with the built-in industries and the real yearly rules. Expected amounts therefore
 * change with those figures as well as with the code. The cases cover revenue by year, the choice
 * of methods, the order of options, the assumptions, zeros as input, and the limits of the curve.
 */
import type { TaxProfile } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { BUILT_IN_ROWS } from '../industries/built-in-rows'
import { IndustryTable } from '../industries/industry-table'
import { TAX_COPY } from '../texts'
import { methodsFor } from './filing-methods'
import { freelanceMonthsIn } from './months'
import { curve, plan, profilePrevRevenue, type Taxpayer, taxpayerOf, yearFor } from './plan'
import { rulesFor } from './rules'

/**
 * One table serves all the tests; `person` looks up its industry here, and an unknown code would
 * throw.
 */
const table = new IndustryTable(BUILT_IN_ROWS)
const person = (more?: Partial<TaxProfile>) =>
  taxpayerOf({ industry: '940926', monthlyContract: 4_000_000, ...more }, table)
const RETIRED = { annualSalary: 48_000_000, retireDate: '2026-06-30' }
const GROUP_DA = { professional: false, booksGroup: '다', ratesGroup: '다' } as const
const option = (taxpayer: Taxpayer, year: number, method: string) =>
  yearFor(taxpayer, year)?.options.find((one) => one.method === method)

// Revenue is 4,000,000 times the business months: 6 after a June retirement, 10 when business
// starts in March, and none after December. The entered `prevYearRevenue` of 1 has no effect
// beside a retirement, and a retirement date without a salary leaves a single steady year.
test.each<[Partial<TaxProfile>, string[]]>([
  [{}, ['2030 steady 48000000 48000000']],
  [{ prevYearRevenue: 0 }, ['2030 steady 48000000 0']],
  [{ retireDate: '2026-06-30' }, ['2030 steady 48000000 48000000']],
  [
    { ...RETIRED, prevYearRevenue: 1 },
    ['2026 retire 24000000 0', '2027 second 48000000 24000000', '2028 steady 48000000 48000000'],
  ],
  [
    { ...RETIRED, retireDate: '2026-12-31' },
    ['2026 retire 0 0', '2027 second 48000000 0', '2028 steady 48000000 48000000'],
  ],
  [
    { ...RETIRED, freelanceStartMonth: 3 },
    ['2026 retire 40000000 0', '2027 second 48000000 40000000', '2028 steady 48000000 48000000'],
  ],
])('the years of %j, with their revenue and that of the year before', (more, years) => {
  const taxpayer = person(more)
  const told = plan(taxpayer, 2030).map(({ year, kind, options }) =>
    [year, kind, options[0]?.revenue, profilePrevRevenue(taxpayer.profile, year)].join(' '),
  )
  expect(told).toEqual(years)
})

test('there is nothing before the retirement', () => {
  expect(yearFor(person(RETIRED), 2025)).toBeNull()
  expect(freelanceMonthsIn(person(RETIRED).profile, 2025)).toEqual([])
})

// The limits are exclusive: 48,000,000 last year already brings the penalty, while 47,999,999 does
// not. A new business passes the checks on last year, but its current revenue must still be below
// 75,000,000 for the simple rate.
test.each([
  [true, 0, 74_999_999, 'simple standard books', false],
  [true, 0, 80_000_000, 'standard books', false],
  [false, 75_000_000, 30_000_000, 'books standard-half', true],
  [false, 48_000_000, 30_000_000, 'standard books', true],
  [false, 47_999_999, 30_000_000, 'standard books', false],
  [false, 24_000_000, 30_000_000, 'standard books', false],
  [false, 23_999_999, 30_000_000, 'simple standard books', false],
])('new: %s, %i last year and %i now may file by %s', (isNew, prevRevenue, revenue, methods, penalty) =>
  expect(methodsFor(rulesFor(2026), GROUP_DA, { isNew, prevRevenue, revenue })).toMatchObject({
    methods: methods.split(' '),
    penalty,
    notes: penalty ? [] : [TAX_COPY.smallBusiness],
  }),
)

// Being a professional outweighs `isNew`, which would otherwise allow the simple rate and waive
// the penalty. The methods are sorted by name because the options come ranked by net income.
test('a professional owes books from the first year', () => {
  const pharmacist = person({ ...RETIRED, industry: '523111' })
  expect(
    yearFor(pharmacist, 2026)
      ?.options.map(({ method }) => method)
      .sort(),
  ).toEqual(['books', 'standard-half'])
  expect(option(pharmacist, 2026, 'standard-half')?.assumptions).toEqual(
    expect.arrayContaining([TAX_COPY.retireMonth, TAX_COPY.professional, TAX_COPY.penalty]),
  )
  expect(curve(pharmacist, 0, 0, 1, 2026).booksThreshold).toBe(0)
})

// The fee is the full 800,000 although business lasts only six months. The first two nets are
// equal, so their order relies on the sort being stable and on `methodsFor` listing 'simple'
// first.
test('the bookkeeping fee counts in the retirement year too; equal options keep their order', () => {
  const options = yearFor(person({ ...RETIRED, industry: '011000' }), 2026)?.options ?? []
  expect(options.map(({ method, net }) => [method, net])).toEqual([
    ['simple', 40_136_586],
    ['standard', 40_136_586],
    ['books', 39_825_236],
  ])
  expect(options[2]?.lines.at(-1)).toMatchObject({ key: 'fee', amount: 800_000 })
})

// The order matters: borrowed figures come first, then the general notes, then those of the
// method. The penalty applies in 2027 because the implied previous revenue is exactly 48,000,000,
// which is not below the limit.
test('the assumptions say which values were borrowed', () => {
  expect(option(person(), 2027, 'standard')?.assumptions).toEqual([
    '2027년 귀속 경비율은 아직 고시 전이라 2025년 귀속 고시 값을 썼어요',
    '2027년 값이 없어 앞 해 값을 썼어요: 건강보험·장기요양·고용보험 요율',
    '2027년 값이 없어 앞 해 값을 썼어요: 국민연금 상한(2027년 7월 이후)',
    TAX_COPY.noProperty,
    TAX_COPY.noMainExpense,
    TAX_COPY.penalty,
  ])
  expect(option(person(), 2025, 'books')?.assumptions).toEqual([
    '2025년 값이 없어 앞 해 값을 썼어요: 2026년 규칙 전체',
    TAX_COPY.noProperty,
    TAX_COPY.healthExpense,
  ])
})

// Defaults may replace only missing values. With a rate and a fee of 0, the income stays at 6 *
// 4,000,000; a fallback on any falsy value would bring back the 5% expenses and the fee.
test('a zero is a value, in the profile and as an override', () => {
  const books = option(person({ ...RETIRED, booksExpenseRate: 0, booksFee: 0 }), 2026, 'books')
  expect(books?.lines.find(({ key }) => key === 'income')?.amount).toBe(24_000_000)
  expect(yearFor(person(), 2026, { revenue: 0, prevRevenue: 0 })?.options[0]).toMatchObject({
    method: 'simple',
    revenue: 0,
  })
})

// The industry figures are fixed here, so the nets do not depend on the built-in rows. Revenue of
// 36,000,000 is too high for the simple rate, which leaves two methods.
test('a point of the curve lies two years ahead, also of a retirement without a salary', () => {
  const industry = { ...person().industry, ...GROUP_DA, simple: 0.641, simpleOver: null, standard: 0.175 }
  const { profile } = person({ monthlyContract: 3_000_000 })
  expect(yearFor({ profile, industry }, 2028)?.options.map(({ net }) => net)).toEqual([
    27_790_027, 26_202_450,
  ])

  // The point is the best net of 2028 divided by twelve: 27,790,027 / 12 rounds to 2,315,836.
  const expected = {
    points: [{ monthly: 3_000_000, net: 2_315_836, method: 'standard' }],
    booksThreshold: 75_000_000,
  }
  expect(curve({ profile, industry }, 3_000_000, 3_000_000, 1, 2026)).toEqual(expected)
  const retired = { profile: { ...profile, retireDate: '2026-06-30' }, industry }
  // The year comes from the retirement date even without a salary, so 2026 + 2 wins over a `now`
  // of 2020.
  expect(curve(retired, 3_000_000, 3_000_000, 1, 2020)).toEqual(expected)
})

// Both ends count, so 70 steps give 71 points. The second range would need 10,000 steps and stops
// at 400, at 4,000,000; a reversed range gives no points.
test.each([
  [3_000_000, 10_000_000, 100_000, 71, 10_000_000],
  [0, 100_000_000, 10_000, 401, 4_000_000],
  [2, 1, 10_000, 0, undefined],
])('a curve from %i to %i by %i has %i points', (from, to, step, length, last) => {
  const { points } = curve(person(), from, to, step, 2026)
  expect([points.length, points.at(-1)?.monthly]).toEqual([length, last])
})

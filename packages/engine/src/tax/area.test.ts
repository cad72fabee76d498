/*
 * Tests the tax ledger, its estimate and its reminders through the engine's public methods, with a
 * clock that the tests set. Most expected sums follow from the fixed amounts in the helpers below.
 * `open` starts an engine and adds a counter of change events, and a restart on the same data
 * shows what was really stored.
 */
import type { TaxProfile } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { checksEngine, HOUR } from '../../testing/checks-engine'
import { loadChecks } from '../checks/registry'
import { TAX_STORE_COPY as COPY } from './texts'

/**
 * Months count from 0, so this is 15 March 2026, 8:00 local time.
 */
const MARCH = new Date(2026, 2, 15, 8).getTime()
const REMINDERS = loadChecks().checks.filter(({ id }) => id === 'tax-reminders')
const PROFILE: TaxProfile = { monthlyContract: 3_000_000, industry: '940926' }
/**
 * The withheld amount stays 33,000 whatever the gross is, so three lines always add up to 99,000.
 */
const income = (date: string, gross = 1_000_000) => ({
  date,
  payer: '달빛',
  gross,
  withheld: 33_000,
  memo: '',
})
const payment = (date: string) => ({ date, kind: 'health', amount: 200_000, memo: '' }) as const

const open = async (...start: Parameters<typeof checksEngine>) => {
  const engine = await checksEngine(...start)
  // Counts the events collected so far at each call. An engine that comes from `restart` does not
  // have this counter.
  return { ...engine, changes: () => engine.events.filter(({ type }) => type === 'tax.changed').length }
}

test('lines are kept by the year of their date, edited and removed, and outlive a restart', async () => {
  const { call, changes, restart } = await open(MARCH)
  // The index makes each gross unique, so the checks below can tell the lines apart, even the two
  // with the same date.
  for (const [index, date] of ['2026-02-01', '2026-01-01', '2025-12-31', '2026-02-01'].entries()) {
    await call('tax.saveIncome', { income: income(date, 1_000_000 + index) })
  }
  const { incomes, payments, summary } = await call('tax.savePayment', { payment: payment('2026-12-31') })
  // Lines come back by date, and those of the same date in the order they were entered. The 2025
  // line, 1,000,002, is left out.
  expect(incomes.map(({ gross }) => gross)).toEqual([1_000_001, 1_000_000, 1_000_003])
  expect(summary).toEqual({
    year: 2026,
    revenue: 3_000_004,
    withheld: 99_000,
    paid: 200_000,
    expectedRevenue: 3_000_004,
    expected: null,
    booksThreshold: 0,
    unconfirmed: 0,
  })

  // Saving under an existing id with a date in 2025 moves the line to that year. With the December
  // line, 2025 then has 1,000,000 + 1,000,002 = 2,000,002.
  await call('tax.saveIncome', { income: { ...income('2025-01-01'), id: incomes[0]?.id } })
  await call('tax.removeIncome', { id: String(incomes[1]?.id) })
  await call('tax.savePayment', { payment: { ...payment('2025-05-31'), id: payments[0]?.id } })
  await call('tax.setProfile', { profile: PROFILE })
  // Five saves above, then two edits, one removal and the profile make nine events.
  expect(changes()).toBe(9)

  const again = await restart(MARCH)
  expect(await again.call('tax.state', { year: 2025 })).toMatchObject({
    profile: PROFILE,
    summary: { revenue: 2_000_002, expectedRevenue: 2_000_002, paid: 200_000, booksThreshold: 75_000_000 },
  })
  expect(
    (await again.call('tax.removePayment', { id: String(payments[0]?.id), year: 2025 })).payments,
  ).toEqual([])
})

test("a removed line of an agent comes back as its own, and waits for the person's yes if it did before", async () => {
  const { call } = await open(MARCH)
  // Both lines have the same gross, so a revenue of 1,000,000 shows that the unconfirmed one is
  // not counted.
  for (const confirmed of [false, true]) {
    await call('tax.restoreAiIncome', { income: { ...income('2026-01-01'), confirmed } })
  }
  expect(await call('tax.state', {})).toMatchObject({
    incomes: [
      { source: 'ai', confirmed: false },
      { source: 'ai', confirmed: true },
    ],
    summary: { revenue: 1_000_000, unconfirmed: 1 },
  })
})

test('a refused call stores and announces nothing', async () => {
  const { call, changes } = await open(MARCH)
  // The calls are wrapped in functions so that each starts when its check is ready to catch the
  // rejection. The first income is valid by itself and only the requested year is wrong, so the
  // year has to be checked before anything is stored.
  const refusals: [() => Promise<unknown>, string][] = [
    [() => call('tax.saveIncome', { income: income('2026-01-01'), year: 226 }), COPY.badYear],
    [() => call('tax.saveIncome', { income: income('0226-01-01') }), COPY.badYear],
    [() => call('tax.savePayment', { payment: payment('2201-01-01') }), COPY.badYear],
    [() => call('tax.setProfile', { profile: PROFILE, year: null as never }), COPY.badYear],
    [() => call('tax.saveIncome', { income: { ...income('2026-01-01'), id: 'gone' } }), COPY.noLine],
    [() => call('tax.confirmIncome', { id: 'gone' }), COPY.noLine],
    [() => call('tax.removePayment', { id: ' ' }), COPY.badText],
    [() => call('tax.plan', { profile: { ...PROFILE, industry: '000000' } }), COPY.badIndustry],
  ]
  for (const [refused, text] of refusals) await expect(refused()).rejects.toThrow(text)
  expect(await call('tax.state', {})).toMatchObject({ profile: null, incomes: [], payments: [] })
  expect(changes()).toBe(0)
})

// The last column is the number of months that still expect the contract. From March to December
// that is 10. Two lines in April take away one month, not two, and a retirement at the end of June
// leaves July to December, which is 6.
test.each<[string, Partial<TaxProfile>, string[], number, number]>([
  ['from the current month on', {}, ['2026-01-10'], 2026, 10],
  ['but for the current one, once it has a line', {}, ['2026-03-31'], 2026, 9],
  ['but for one whose money is entered ahead', {}, ['2026-04-10', '2026-04-20'], 2026, 9],
  ['of a future year', {}, ['2027-01-10'], 2027, 11],
  ['after a retirement', { annualSalary: 1, retireDate: '2026-06-30' }, [], 2026, 6],
])('the contract is expected for the months %s', async (_, more, dates, year, months) => {
  const { call } = await open(MARCH)
  for (const date of dates) await call('tax.saveIncome', { income: income(date) })
  const { summary } = await call('tax.setProfile', { profile: { ...PROFILE, ...more }, year })
  // For the two April lines this is 2 × 1,000,000 + 9 × 3,000,000 = 29,000,000.
  expect(summary.expectedRevenue).toBe(dates.length * 1_000_000 + months * 3_000_000)
  expect(summary.expected?.options[0]?.revenue).toBe(summary.expectedRevenue)
})

test("last year's recorded revenue outweighs a smaller stated one", async () => {
  const { call } = await open(MARCH)
  await call('tax.setProfile', { profile: { ...PROFILE, prevYearRevenue: 0 } })
  // The line is dated 2025, so for 2026 it is last year's revenue and outweighs the stated 0.
  const { summary } = await call('tax.saveIncome', { income: income('2025-06-01', 75_000_000) })
  expect(summary.expected?.options.map(({ method }) => method).sort()).toEqual(['books', 'standard-half'])
})

test("a stated revenue counts for the year after it only, also once the next year's is stated", async () => {
  // Sorted, so that the checks do not depend on the order in which the estimate lists its options.
  const methods = async ({ call }: Pick<Awaited<ReturnType<typeof open>>, 'call'>, year: number) =>
    (await call('tax.state', { year })).summary.expected?.options.map(({ method }) => method).sort()
  const first = await open(MARCH, REMINDERS)
  await first.call('apps.install', { id: 'tax' })
  const stated = { ...PROFILE, prevYearRevenue: 20_000_000 }
  await first.call('tax.setProfile', { profile: stated })
  expect(await methods(first, 2026)).toContain('simple')

  // On 4 May 2027 the revenue stated in 2026 is a year too old, so the profile comes back without
  // it.
  const next = await first.restart(new Date(2027, 4, 4, 8).getTime())
  expect(await methods(next, 2027)).not.toContain('simple')
  expect((await next.call('tax.state', {})).profile).toEqual(PROFILE)
  await next.call('tax.setProfile', { profile: PROFILE })
  await next.clock.advance(HOUR)
  await expect.poll(next.said).toEqual([expect.stringContaining('5월 31일까지')])

  await next.call('tax.setProfile', { profile: stated })
  expect(await methods(next, 2027)).toContain('simple')
  // The 80,000,000 is stated in 2027 and changes that year's methods, while 2026 keeps the
  // 20,000,000 stated for it and still offers "simple".
  await next.call('tax.setProfile', { profile: { ...PROFILE, prevYearRevenue: 80_000_000 } })
  expect([await methods(next, 2026), await methods(next, 2027)]).toEqual([
    ['books', 'simple', 'standard'],
    ['books', 'standard-half'],
  ])
})

test('the range of a curve and the words of a search are bounded', async () => {
  const { call } = await open(MARCH)
  // Even a negative start and a huge step give a usable curve, here 61 points from 3,000,000 to
  // 9,000,000.
  const { points } = await call('tax.curve', { profile: PROFILE, from: -1, to: 5, step: 5000 })
  expect([points.length, points[0]?.monthly, points.at(-1)?.monthly]).toEqual([61, 3_000_000, 9_000_000])
  // The padding makes the code end at character 50, so the "x" is the 51st. One hit shows that it
  // was cut off before the search.
  expect((await call('tax.industries', { query: `${'940926'.padStart(50)}x` })).items).toHaveLength(1)
  expect((await call('tax.industries', { query: 94 as never })).items).toEqual([])
})

test("in May the reminder tells the balance of last year's ledger", async () => {
  const { call, clock, said } = await open(new Date(2026, 4, 4, 8).getTime(), REMINDERS)
  await call('apps.install', { id: 'tax' })
  await call('tax.setProfile', { profile: PROFILE })
  await call('tax.savePayment', { payment: { ...payment('2025-11-30'), kind: 'interim' } })
  // The year is passed so that the answer holds the summary of 2025, which the reminder in May
  // 2026 is about.
  const { summary } = await call('tax.saveIncome', { income: income('2025-06-01', 40_000_000), year: 2025 })
  await clock.advance(HOUR)
  // Without an estimate `due` would be undefined while the balance is a number, so the check below
  // fails instead of passing on nothing.
  const { tax = 0, due } = summary.expected?.options[0] ?? {}
  // Both the withheld 33,000 and the interim payment of 200,000 count as tax already paid.
  const balance = tax - 33_000 - 200_000
  expect(due).toBe(balance)
  await expect
    .poll(said)
    .toEqual([expect.stringContaining(`약 ${balance.toLocaleString('ko-KR')}원을 더 내야`)])
})

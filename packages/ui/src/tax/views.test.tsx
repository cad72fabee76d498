import type { TaxOption, TaxState, TaxSummary } from '@pelmoria/contract'
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, expect, test, vi } from 'vitest'
import { man, typedAmount, usualWithheld } from './amounts'
import { NowView } from './now-view'
import { TaxCurve } from './plan/tax-curve'

test('amounts are read and written', () => {
  expect([5000, 12_345_678, -300_000].map(man)).toEqual(['5,000원', '1,235만 원', '-30만 원'])
  const withheld = ['1,200,000', '1 000 001', ' , ', 'abc'].map((text) => usualWithheld(typedAmount(text)))
  expect(withheld).toEqual([39_600, 33_000, Number.NaN, Number.NaN])
})

afterEach(() => vi.useRealTimers())

const due = (won: number, year = 2026): Partial<TaxSummary> => ({
  expected: {
    year,
    kind: 'steady',
    options: [{ year, tax: 0, due: won, assumptions: ['가정'] } as TaxOption],
  },
})

test.each<[Partial<TaxSummary>, RegExp]>([
  [due(0), />5월에 더 낼 돈 \(예상\).*text-success">0원/],
  [due(-250_000), /5월에 돌려받을 돈 \(예상\).*text-success">25만 원/],
  [due(1), /text-danger">1원/],
  [{ expectedRevenue: 70_000_000 }, /bg-info.*>500만 원 더 벌면/],
  [{ expectedRevenue: 75_000_000 }, /bg-danger" style="width:100%".*기준을 넘었어요/],
  [{ booksThreshold: 0 }, /<\/dl><p>전문직 사업자라/],
  [due(-250_000, 2025), />2026년 5월에 돌려받을 돈 \(예상\)/],
  [{ year: 2025, expectedRevenue: 70_000_000 }, /width:93.*<p[^>]*>복식부기 의무 기준 연 7,500만 원/],
  [{ year: 2025, expectedRevenue: 75_000_000 }, />2025년 수입이 .* 넘었어요 — 2026년부터/],
])('the year at a glance: %j', (more, shown) => {
  vi.setSystemTime(new Date(2026, 11, 30))
  const summary = {
    year: 2026,
    revenue: 0,
    withheld: 0,
    paid: 0,
    expectedRevenue: 0,
    booksThreshold: 75_000_000,
    ...more,
  }
  expect(renderToStaticMarkup(<NowView state={{ profile: {}, summary } as TaxState} />)).toMatch(shown)
})

test.each([
  [75_000_000, '149.1', '복식부기 의무 기준 연 7,500만 원 = 월 625만 원'],
  [150_000_000, undefined, '복식부기 의무 기준 연 15,000만 원 = 월 1,250만 원'],
  [0, undefined, undefined],
])('the curve with a threshold of %i', (threshold, mark, caption) => {
  const points = [3, 10].map((millions) => ({
    monthly: millions * 1e6,
    net: millions,
    method: 'books' as const,
  }))
  const html = renderToStaticMarkup(<TaxCurve points={points} threshold={threshold} />)
  expect(html).toContain('points="8.0,122.0 312.0,10.0"')
  expect(/x1="([\d.]+)"[^>]*dasharray/.exec(html)?.[1]).toBe(mark)
  expect(/복식부기[^<]*/.exec(html)?.[0]).toBe(caption)
})

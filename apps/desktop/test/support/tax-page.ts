/*
 * Fixed answers let the tax tab open without a real engine behind it. A single plan year serves
 * both the summary in the state and the plan answer, so the two agree. The opener hands the
 * answers to the conversation page, then clicks the tab and, within it, the requested view.
 */
import type { TaxIncomeLine, TaxOption, TaxPlanYear, TaxState } from '@pelmoria/contract'
import type { Answers, ApplicationPage } from './application-page'

/**
 * What is due is the tax less what was withheld: 5,900,000 − 1,980,000 = 3,920,000.
 */
const OPTION: TaxOption = {
  year: 2026,
  kind: 'steady',
  method: 'books',
  label: '간편장부 기장',
  revenue: 60_000_000,
  wage: 0,
  lines: [{ key: 'revenue', label: '사업 수입', amount: 60_000_000 }],
  tax: 5_900_000,
  withheld: 1_980_000,
  due: 3_920_000,
  insurance: 9_900_000,
  net: 43_400_000,
  assumptions: ['지역 건보료에 재산·자동차 몫은 빠져 있어요'],
}
const YEAR: TaxPlanYear = { year: 2026, kind: 'steady', options: [OPTION, { ...OPTION, method: 'standard' }] }
const LINE: TaxIncomeLine = {
  id: '1',
  date: '2026-01-10',
  payer: '달빛',
  gross: 5_000_000,
  withheld: 0,
  memo: '',
  source: 'ai',
  confirmed: false,
}

/**
 * The summary is written by hand and must follow the lines: only the confirmed 5,000,000 counts as
 * revenue, and the other line is the 1 under `unconfirmed`.
 */
export const TAX_STATE: TaxState = {
  profile: { industry: '940926', monthlyContract: 5_000_000 },
  year: 2026,
  incomes: [LINE, { ...LINE, id: '2', confirmed: true }],
  payments: [],
  summary: {
    year: 2026,
    revenue: 5_000_000,
    withheld: 0,
    paid: 0,
    expectedRevenue: 60_000_000,
    expected: YEAR,
    booksThreshold: 75_000_000,
    unconfirmed: 1,
  },
}

export const TAX_ANSWERS: Answers = {
  'apps.list': () => ({ apps: [{ id: 'tax', name: '', description: '', needs: [], installed: true }] }),
  'tax.state': () => TAX_STATE,
  'tax.industries': () => ({ items: [], partial: true, file: 'tax/industry-codes.csv' }),
  'tax.plan': () => ({ years: [YEAR] }),
  'tax.curve': () => ({
    points: [3_000_000, 10_000_000].map((monthly) => ({ monthly, net: monthly * 0.7, method: 'books' })),
    booksThreshold: 75_000_000,
  }),
}

/** One view of the tax tab, with a line that waits for the person. */
export const openTaxTab = async (app: ApplicationPage, view: string) => {
  const page = await app.openConversation(TAX_ANSWERS)
  await page.getByRole('tab', { name: '세금' }).click()
  await app.button(view).click()
  return page
}

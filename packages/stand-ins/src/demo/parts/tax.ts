/*
 * Fills a freelancer's tax ledger with one fee for each past month of this year, and scripts the
 * agent proposing the current one. Seeding installs the app, sets the profile and then saves the
 * entries one after another.
 */
import { cpSync, existsSync } from 'node:fs'
import path from 'node:path'
import type { DemoPart } from '../demo-part'

/** The tax service's table, if a copy exists next to the repository. Otherwise the built-in codes are used. */
const PUBLISHED_TABLE = path.resolve('../shared/data/industry-codes-2025.csv')
const TOOL = 'mcp__pelmoria-tax__tax_'

const now = new Date()
const firstDayOf = (month: number) => `${now.getFullYear()}-${String(month).padStart(2, '0')}-01`
const thisMonth = now.getMonth() + 1
/**
 * The withheld amount is 3.3 percent of the gross: 4,500,000 × 0.033 = 148,500. Change both
 * together.
 */
const fee = (month: number) => ({
  date: firstDayOf(month),
  payer: '달빛소프트',
  gross: 4_500_000,
  withheld: 148_500,
  memo: '',
})

/** A software freelancer's ledger, kept up to last month. */
export const tax: DemoPart = {
  async seed({ call }, { data }) {
    // The path is relative to the working directory.
    if (existsSync(PUBLISHED_TABLE)) cpSync(PUBLISHED_TABLE, path.join(data, 'tax', 'industry-codes.csv'))
    await call('apps.install', { id: 'tax' })
    await call('tax.setProfile', { profile: { industry: '940926', monthlyContract: 4_500_000 } })
    // Stops before the current month, which the scene proposes. In March it saves January and
    // February; in January it saves nothing.
    for (let month = 1; month < thisMonth; month++) await call('tax.saveIncome', { income: fee(month) })
    await call('tax.savePayment', {
      payment: { date: firstDayOf(1), kind: 'health', amount: 290_000, memo: '' },
    })
  },
  scenes: [
    {
      sentence: '이번 달 용역비 450만 원을 세금 장부에 넣어 줘',
      shows: 'the tax ledger; confirm the line, and see the estimate, in the tab "세금"',
      steps: [
        { tool: `${TOOL}propose_income`, input: { lines: [fee(thisMonth)] } },
        ({ results }) =>
          `${results[0]}\n\n세금 탭의 금액은 참고용 추정이니, 신고 전에 세무사에게 확인해 보세요.`,
      ],
      expected: '제안한 줄 1개',
    },
  ],
}

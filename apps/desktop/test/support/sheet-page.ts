import type { WorkFile } from '@pelmoria/contract'
import type { Page } from 'playwright-core'
import type { Answers } from './application-page'

/** A sheet with every fill colour, behind texts, numbers and an error. */
const STOCK = {
  title: '재료',
  tabs: [
    {
      name: '3월',
      cells: {
        A1: '밀가루',
        B1: 42_000,
        A2: '버터',
        B2: '=1/0',
        A3: '설탕',
        B3: '=B2',
        A4: '합계',
        B4: '=B1',
      },
      format: {
        'A1:B1': { fill: 'gray', num: 'krw' },
        'A2:B2': { fill: 'red' },
        'A3:B3': { fill: 'green' },
        'A4:B4': { fill: 'yellow', bold: true },
      },
      options: { A1: ['밀가루', '쌀가루'] },
    },
    { name: '4월' },
  ],
}

const TWO_SHEETS: WorkFile[] = [
  { name: 'orders.json', text: '{}', updatedAt: 1 },
  { name: 'stock.json', text: JSON.stringify(STOCK), updatedAt: 2 },
]

/** An engine with these sheets, which a test may change. */
export const withSheets = (files = TWO_SHEETS): Answers => ({
  'work.list': ({ kind }) => ({ dir: '/가게/.pelmoria/sheets', files: kind === 'sheet' ? files : [] }),
})

export const sheetCell = (page: Page, ref: string) => page.locator(`[data-cell="${ref}"]`)

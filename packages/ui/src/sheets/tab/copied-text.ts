import { display } from '../file/cell-format'
import type { TabValues } from '../file/compute-sheet'
import type { TabRecord } from '../file/sheet-file'
import { formatAt } from '../file/tab-queries'
import type { Area } from '../formula/refs'

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at)

/** What the cells show, in the form in which spreadsheet programs exchange them. With `exact` no number is rounded. */
export const copiedText = (
  tab: TabRecord,
  valueAt: TabValues,
  { left, top, right, bottom }: Area,
  exact = false,
): string => {
  const field = (col: number, row: number) => {
    const format = formatAt(tab, { col, row })
    const text = display(valueAt(col, row), exact && format.num !== 'date' ? { num: 'text' } : format)
    return /[\t\n\r"]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
  }
  const line = (row: number) => range(left, right).map((col) => field(col, row))
  return range(top, bottom)
    .map((row) => line(row).join('\t'))
    .join('\n')
}

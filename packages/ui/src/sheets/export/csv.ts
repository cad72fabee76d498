import { display } from '../file/cell-format'
import { computeSheet } from '../file/compute-sheet'
import { formatAt } from '../file/format-at'
import type { SheetFile } from '../file/sheet-file'
import { usedGrid } from '../file/tab-queries'
import { plainNumber } from '../formula/numbers-in-texts'
import { type CellValue, isError } from '../formula/values'

/**
 * A tab's computed values, without number formats. Dates are the exception: no reader could recognise the number 46380
 * as a date.
 */
export const tabToCsv = (sheet: SheetFile, tabName: string): string => {
  const tab = sheet.tabs.find(({ name }) => name === tabName)
  const valueAt = computeSheet(sheet).get(tabName)
  if (!tab || !valueAt) return ''
  const { cols, rows } = usedGrid(tab)
  const fieldAt = (col: number, row: number) => {
    const value = valueAt(col, row)
    const isDate = typeof value === 'number' && formatAt(tab, { col, row }).num === 'date'
    return isDate ? display(value, { num: 'date' }) : field(value)
  }
  const line = (row: number) => Array.from({ length: cols }, (_, col) => fieldAt(col, row)).join(',')
  return Array.from({ length: rows }, (_, row) => line(row)).join('\r\n')
}

const field = (value: CellValue): string => {
  if (isError(value)) return value.error
  if (typeof value !== 'string') return String(value ?? '')
  // The apostrophe keeps a spreadsheet program from running the text as a formula. A number such as -5 needs none.
  const guard = /^[=+\-@\t]/.test(value) && plainNumber(value) === undefined ? "'" : ''
  return guard || /[",\n\r]/.test(value) ? `"${guard}${value.replaceAll('"', '""')}"` : value
}

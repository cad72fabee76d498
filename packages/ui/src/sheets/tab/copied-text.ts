import { escapeText } from '@pelmoria/contract'
import { display } from '../file/cell-format'
import { isFormula } from '../file/cell-text'
import type { TabValues } from '../file/compute-sheet'
import { formatAt } from '../file/format-at'
import type { TabRecord } from '../file/sheet-file'
import { type Area, type Cell, refName } from '../formula/refs'

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at)

/** For Excel: a line break that does not start a new row, and a format that keeps 007 a text. */
const SAME_CELL_BREAK = '<br style="mso-data-placement:same-cell">'
const AS_TEXT = `style="mso-number-format:'\\@'"`

/** The cells as an HTML table, with formatted values, for documents and mails. */
export const copiedTable = (
  tab: TabRecord,
  valueAt: TabValues,
  { left, top, right, bottom }: Area,
): string => {
  const cellHtml = (col: number, row: number) => {
    const value = valueAt(col, row)
    const text = escapeText(display(value, formatAt(tab, { col, row }))).replaceAll('\n', SAME_CELL_BREAK)
    return typeof value === 'string' && /\d/.test(value) ? `<td ${AS_TEXT}>${text}</td>` : `<td>${text}</td>`
  }
  const rowHtml = (row: number) =>
    `<tr>${range(left, right)
      .map((col) => cellHtml(col, row))
      .join('')}</tr>`
  return `<table>${range(top, bottom).map(rowHtml).join('')}</table>`
}

/** "shown": formatted values. "exact": unrounded values. "moved": formulas where there are any. */
type CopyForm = 'shown' | 'exact' | 'moved'

/** The cells as tab-separated text, which spreadsheet programs exchange. */
export const copiedText = (
  tab: TabRecord,
  valueAt: TabValues,
  { left, top, right, bottom }: Area,
  form: CopyForm = 'shown',
): string => {
  const textOf = (cell: Cell) => {
    const stored = tab.cells.get(refName(cell))?.value ?? null
    if (form === 'moved' && isFormula(stored)) return stored
    const value = valueAt(cell.col, cell.row)
    const format = formatAt(tab, cell)
    if (form === 'shown' || format.num === 'date') return display(value, format)
    // JavaScript writes very small numbers as 1e-7, which a cell would not read as a number.
    return typeof value === 'number' && Math.abs(value) < 1e-6
      ? value.toFixed(20)
      : display(value, { num: 'text' })
  }
  // In the "shown" form, a text such as 24" is not quoted, since documents would show the quotes.
  const needsQuotes = form === 'shown' ? /[\t\n\r]/ : /[\t\n\r"]/
  const field = (col: number, row: number) => {
    const text = textOf({ col, row })
    return needsQuotes.test(text) ? `"${text.replaceAll('"', '""')}"` : text
  }
  const line = (row: number) => range(left, right).map((col) => field(col, row))
  return range(top, bottom)
    .map((row) => line(row).join('\t'))
    .join('\n')
}

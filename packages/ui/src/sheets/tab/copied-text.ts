import { escapeText } from '@pelmoria/contract'
import { display } from '../file/cell-format'
import { isFormula } from '../file/cell-text'
import type { TabValues } from '../file/compute-sheet'
import { formatAt } from '../file/format-at'
import type { TabRecord } from '../file/sheet-file'
import { type Area, type Cell, refName } from '../formula/refs'

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at)

/** Excel would begin a new row at a plain line break, and make a number of 007. */
const SAME_CELL_BREAK = '<br style="mso-data-placement:same-cell">'
const AS_TEXT = `style="mso-number-format:'\\@'"`

/** The cells as they show, for documents and mail, which take the other form for lines of text. */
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

/** As the cells show them; with no number rounded; or with their formulas too, for cells that are moved. */
type CopyForm = 'shown' | 'exact' | 'moved'

/** The cells in the form in which spreadsheet programs exchange them. */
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
    // JavaScript writes the smallest ones as 1e-7, which is no number in a cell.
    return typeof value === 'number' && Math.abs(value) < 1e-6
      ? value.toFixed(20)
      : display(value, { num: 'text' })
  }
  // Other programs would show the marks around 24" and double its own.
  const needsMarks = form === 'shown' ? /[\t\n\r]/ : /[\t\n\r"]/
  const field = (col: number, row: number) => {
    const text = textOf({ col, row })
    return needsMarks.test(text) ? `"${text.replaceAll('"', '""')}"` : text
  }
  const line = (row: number) => range(left, right).map((col) => field(col, row))
  return range(top, bottom)
    .map((row) => line(row).join('\t'))
    .join('\n')
}

import { isFormula } from '../file/cell-text'
import { type TabValues, textFormatValue } from '../file/compute-sheet'
import { formatAt } from '../file/format-at'
import { COLUMN_WIDTH, type StoredCell, type TabRecord } from '../file/sheet-file'
import { plainNumber } from '../formula/numbers-in-texts'
import { type Cell, colIndex, refName } from '../formula/refs'
import { type CellValue, isError } from '../formula/values'
import type { Styles } from './styles'
import { workbookFormula } from './workbook-formula'
import { element, esc } from './xml'

const PIXELS_PER_CHARACTER = 7
const widthOf = (pixels: number) => (pixels / PIXELS_PER_CHARACTER).toFixed(2)

/** Error values that workbooks do not have, with their replacements. */
const WORKBOOK_ERRORS = new Map([
  ['#CYCLE!', '#REF!'],
  ['#ERROR!', '#VALUE!'],
])

const MAX_WORKBOOK_COLS = 16_384

/**
 * The content of a tab's worksheet part. `names` maps each tab's name in lower case to its name in the workbook.
 * Without `valueAt` it contains no results, and the spreadsheet program computes the formulas.
 */
export const worksheet = (
  tab: TabRecord,
  valueAt: TabValues | undefined,
  styles: Styles,
  names: Map<string, string>,
  isRead: (tab: TabRecord, cell: Cell) => boolean,
): string[] => {
  const rows = new Map<number, string>()
  const cells = [...tab.cells.values(), ...tab.outsideGrid.values()].filter(
    ({ col }) => col < MAX_WORKBOOK_COLS,
  )
  for (const cell of cells.sort((a, b) => a.row - b.row || a.col - b.col)) {
    const style = styles.styleIndex(formatAt(tab, cell))
    // A code such as "0101" stays a text, since lookups in other programs distinguish texts from numbers. It becomes a
    // number only if one of our formulas computes with it.
    const code = textFormatValue(tab, cell)
    const isUsedAsNumber = isRead(tab, cell) && String(storedValue(cell)) === code
    const stored = code !== undefined && !isUsedAsNumber ? code : storedValue(cell)
    const value = stored ?? valueAt?.(cell.col, cell.row)
    const xml = cellXml(cell, value, style, names)
    if (xml) rows.set(cell.row, (rows.get(cell.row) ?? '') + xml)
  }
  const cols = [...tab.widths]
    .map(([letters, pixels]) => ({
      n: colIndex(letters) + 1,
      width: widthOf(pixels),
    }))
    .sort((a, b) => a.n - b.n)
    .map(({ n, width }) => element('col', { min: n, max: n, width, customWidth: 1 }))
  return [
    // The default columns of other programs are narrower, and would show "###" for sums and dates.
    element('sheetFormatPr', { defaultColWidth: widthOf(COLUMN_WIDTH), defaultRowHeight: 15 }),
    cols.length > 0 ? element('cols', {}, cols) : '',
    element(
      'sheetData',
      {},
      [...rows].map(([row, cells]) => element('row', { r: row + 1 }, cells)),
    ),
  ]
}

/** Undefined for a formula. */
const storedValue = ({ value }: StoredCell): CellValue | undefined => {
  if (isFormula(value)) return undefined
  return typeof value === 'string' ? (plainNumber(value) ?? value) : value
}

const cellXml = (
  cell: StoredCell,
  computed: CellValue | undefined,
  style: number,
  names: Map<string, string>,
): string => {
  const formula = isFormula(cell.value) ? workbookFormula(cell.value.slice(1), names) : undefined
  // A formula that cannot be parsed is exported as text.
  const value = isFormula(cell.value) && formula === undefined ? cell.value : (computed ?? '')
  const write = (type: string | undefined, content: string) =>
    element(
      'c',
      { r: refName(cell), s: style || undefined, t: type },
      formula ? `<f>${esc(formula)}</f>` : '',
      content,
    )

  if (formula && computed === undefined) return write(undefined, '')
  if (isError(value)) return write('e', `<v>${WORKBOOK_ERRORS.get(value.error) ?? value.error}</v>`)
  if (typeof value === 'number') return write(undefined, `<v>${value}</v>`)
  if (typeof value === 'boolean') return write('b', `<v>${Number(value)}</v>`)
  if (formula) return write('str', `<v>${esc(value)}</v>`)
  return value === '' ? '' : write('inlineStr', `<is><t xml:space="preserve">${esc(value)}</t></is>`)
}

import type { NumFormat } from '../file/cell-format'
import { typed } from '../file/cell-text'
import { formatAt } from '../file/format-at'
import type { StoredValue, TabRecord } from '../file/sheet-file'
import { shownNumber } from '../formula/numbers-in-texts'
import { type Cell, refName } from '../formula/refs'

const CELL = /([\t\n])(?:"((?:[^"]|"")*)"(?=[\t\n]|$)|([^\t\n]*))/g

/** The number that a program shows as ₩1,200 or 12.5%, or else what typing the text would store. */
const storedOf = (text: string, num: NumFormat | undefined, isExact: boolean): StoredValue => {
  const number = shownNumber(text)
  const isAsTyped = num === 'date' || num === 'text' || (num === 'percent' && !isExact)
  return number === undefined || isAsTyped ? typed(text, num) : number
}

/**
 * The cells of a table that was copied in a spreadsheet program, from `start` on in the tab. Where shares stand, 15 is
 * 15%, but an exact 1.5 is 150%.
 */
export const pastedCells = (
  copied: string,
  tab: TabRecord,
  start: Cell,
  isExact = false,
): [ref: string, value: StoredValue][] => {
  if (copied === '') return []
  const text = copied.replace(/\r\n?/g, '\n').replace(/\n$/, '')
  const cells: [string, StoredValue][] = []
  let [col, row] = [start.col, start.row - 1]
  for (const [, before, quoted, plain = ''] of `\n${text}`.matchAll(CELL)) {
    if (before === '\n') [col, row] = [start.col, row + 1]
    else col++
    const cell = { col, row }
    const text = quoted?.replaceAll('""', '"') ?? plain
    cells.push([refName(cell), storedOf(text, formatAt(tab, cell).num, isExact)])
  }
  return cells
}

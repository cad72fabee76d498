import { type Fields, fields } from '@pelmoria/contract'
import type { NumFormat } from '../file/cell-format'
import { formatTyped, isFormula, parseTyped } from '../file/cell-text'
import { formatAt } from '../file/format-at'
import { formatAfterCut, otherSpellings } from '../file/format-edit'
import type { StoredValue, TabRecord } from '../file/sheet-file'
import type { FormatsChange } from '../file/sheet-op'
import { formulaForCopy, type Move } from '../formula/formula-at'
import { parseShownNumber } from '../formula/numbers-in-texts'
import {
  type Area,
  areaBetween,
  type Cell,
  cellsOf,
  inRange,
  parseRef,
  rangeName,
  refName,
} from '../formula/refs'

const CELL = /([\t\n])(?:"((?:[^"]|"")*)"(?=[\t\n]|$)|([^\t\n]*))/g

/**
 * A negative amount in brackets, as in financial statements. Excludes (1) as a list number, (2026) as a year and (031)
 * as an area code.
 */
const BRACKETED_LOSS = /^\s*\(([1-9](?:\d\d|\d{0,2}(?:,\d{3})+))\)\s*$/

/** A pasted cell, with the number format that it brings. */
export type PastedCell = [ref: string, value: StoredValue, num?: NumFormat]

/** The copied cells, in the state in which they were copied. */
export interface Source {
  tab: TabRecord
  area: Area
  /** Cut cells keep their number formats. Copied ones take the format of the target cell, if it has one. */
  isCut?: boolean
}

export const cellsIn = ({ tab, area }: Source): PastedCell[] =>
  [...tab.cells].filter(([, cell]) => inRange(area, cell)).map(([ref, { value }]) => [ref, value])

/** Whether most of these cells still have the same values in the tab. */
export const holdsMost = (tab: TabRecord, cells: PastedCell[]): boolean => {
  const filled = cells.filter(([, value]) => value !== null)
  return filled.filter(([ref, value]) => tab.cells.get(ref)?.value === value).length > filled.length / 2
}

/** Copies the cells within the tab, so that they begin at `start`. */
export const copiesOf = (cells: PastedCell[], tab: TabRecord, start: Cell): PastedCell[] => {
  const places = cells.map(([ref]) => parseRef(ref) ?? start)
  const [first = start] = places
  const [right, down] = [start.col - first.col, start.row - first.row]
  return cells.map(([, value], at) => {
    const from = places[at] ?? start
    const cell = { col: from.col + right, row: from.row + down }
    const copy = isFormula(value) ? `=${formulaForCopy(value.slice(1), right, down)}` : value
    return [refName(cell), copy, formatAt(tab, cell).num ? undefined : formatAt(tab, from).num]
  })
}

/**
 * The value for a pasted text: the number, if it is displayed like ₩1,200 or 12.5%. Otherwise, and always in a date,
 * text or (unless `isExact`) percent cell, as if it were typed.
 */
const storedOf = (text: string, num: NumFormat | undefined, isExact: boolean): StoredValue => {
  const number = parseShownNumber(isExact ? text : text.replace(BRACKETED_LOSS, '-$1'))
  const isAsTyped = num === 'date' || num === 'text' || (num === 'percent' && !isExact)
  return number === undefined || isAsTyped ? parseTyped(text, num) : number
}

/**
 * Parses cells that were copied in a spreadsheet program, to begin at `start`. In a percent cell, a copied 15 means
 * 15%. With `isExact`, the numbers are unformatted values, and 1.5 means 150%.
 */
export const pastedCells = (
  copied: string,
  tab: TabRecord,
  start: Cell,
  isExact = false,
  source?: Source,
): PastedCell[] => {
  if (copied === '') return []
  const text = copied.replace(/\r\n?/g, '\n').replace(/\n$/, '')
  const cells: PastedCell[] = []
  const sourceFormat = (text: string, { col, row }: Cell) => {
    if (!source) return formatTyped(text)
    const { left, top } = source.area
    const from = { col: left + col - start.col, row: top + row - start.row }
    return formatAt(source.tab, from).num ?? formatTyped(text)
  }
  let [col, row] = [start.col, start.row - 1]
  for (const [, before, quoted, plain = ''] of `\n${text}`.matchAll(CELL)) {
    if (before === '\n') [col, row] = [start.col, row + 1]
    else col++
    const cell = { col, row }
    const text = quoted?.replaceAll('""', '"') ?? plain
    const targetFormat = formatAt(tab, cell).num
    const pastedFormat = sourceFormat(text, cell)
    // A plain number that is cut and pasted into a percent cell stays a plain number.
    const formatAfterCut = pastedFormat ?? (targetFormat && text !== '' ? 'number' : targetFormat)
    const num = source?.isCut ? formatAfterCut : (targetFormat ?? pastedFormat)
    const value = storedOf(text, num, isExact)
    cells.push(targetFormat === num ? [refName(cell), value] : [refName(cell), value, num])
  }
  return cells
}

/**
 * The cells at which to paste copies so that they fill the whole area, such as one row of formulas for each selected
 * row. If the area's width or height is not a multiple of theirs, there is only one copy in that direction.
 */
export const cornersIn = ({ left, top, right, bottom }: Area, cells: PastedCell[]): Cell[] => {
  const places = cells.map(([ref]) => parseRef(ref) ?? { col: left, row: top })
  const cols = places.reduce((most, { col }) => Math.max(most, col - left + 1), 1)
  const rows = places.reduce((most, { row }) => Math.max(most, row - top + 1), 1)
  const isCorner = (at: number, size: number, room: number) =>
    at === 0 || (room % size === 0 && at % size === 0)
  return cellsOf({ left, top, right, bottom }).filter(
    ({ col, row }) =>
      isCorner(col - left, cols, right - left + 1) && isCorner(row - top, rows, bottom - top + 1),
  )
}

/**
 * The change of the tab's formats after a paste: adds the number formats of the pasted cells and, with `move`, moves
 * the other formats of cut cells. Cells below each other with the same number format share an entry.
 */
export const formatsPasted = (
  tab: TabRecord,
  cells: PastedCell[],
  move?: Move,
): FormatsChange | undefined => {
  const ranges: { area: Area; num: NumFormat }[] = []
  const lowest = new Map<number, (typeof ranges)[number]>()
  for (const [ref, , num] of cells) {
    const cell = parseRef(ref)
    if (!cell || !num) continue
    const above = lowest.get(cell.col)
    if (above?.num === num && above.area.bottom === cell.row - 1) above.area.bottom++
    else {
      const range = { area: areaBetween(cell, cell), num }
      ranges.push(range)
      lowest.set(cell.col, range)
    }
  }
  const from = tab.json.format
  const moved = move ? formatAfterCut(from, move) : from
  if (ranges.length === 0 && moved === from) return undefined
  const to: Fields = { ...fields(moved) }
  for (const { area, num } of ranges) {
    // Later entries override earlier ones, so the entry with the number format must be moved to the end. One that also
    // has other fields must not move: the number format then gets its own entry, under another spelling of the range.
    const isFree = (key: string) => Object.keys(fields(to[key])).every((field) => field === 'num')
    const key = [rangeName(area), ...otherSpellings(area)].find(isFree) ?? rangeName(area)
    const entry = { ...fields(to[key]), num }
    delete to[key]
    to[key] = entry
  }
  return { from, to }
}

import { type Cell, refName } from '../formula/refs'
import { isFormula } from './cell-text'
import type { StoredValue, TabRecord } from './sheet-file'

interface Rows {
  /** What tells each filled row from the others. Formulas do not: they change as their row moves. */
  texts: ReadonlyMap<number, string>
  /** The rows that hold each text. */
  places: ReadonlyMap<string, number[]>
}

/** Reading all cells of a long table takes a while, and a formula asks for each row that it counts with. */
const known = new WeakMap<TabRecord['cells'], Rows>()

const rowsOf = ({ cells }: TabRecord): Rows => {
  const read = known.get(cells) ?? readRows(cells)
  known.set(cells, read)
  return read
}

const readRows = (cells: TabRecord['cells']): Rows => {
  const values = new Map<number, StoredValue[]>()
  for (const { col, row, value } of cells.values()) {
    if (value === null || value === '') continue
    const line = values.get(row) ?? []
    if (!isFormula(value)) line[col] = value
    values.set(row, line)
  }
  const texts = new Map<number, string>()
  const places = new Map<string, number[]>()
  for (const [row, line] of [...values].sort(([a], [b]) => a - b)) {
    const text = line.length > 0 ? JSON.stringify(line) : ''
    texts.set(row, text)
    const rows = places.get(text)
    if (rows) rows.push(row)
    else if (text) places.set(text, [row])
  }
  return { texts, places }
}

/** Where a row of the tab is after somebody else has added or removed rows. */
export const movedRow = (before: TabRecord, now: TabRecord, row: number): number => {
  if (before.cells === now.cells) return row
  const [old, current] = [rowsOf(before), rowsOf(now)]
  const stayed = (at: number) => old.texts.get(at) === current.texts.get(at)
  if (stayed(row) || (stayed(row - 1) && stayed(row + 1))) return row
  // A row that was itself changed has moved like the one above it.
  for (let at = row; at >= 0; at--) {
    const text = old.texts.get(at) ?? ''
    const [from = [], to = []] = [old.places.get(text), current.places.get(text)]
    const place = to[from.indexOf(at)]
    if (place !== undefined && from.length === to.length) return row + place - at
  }
  return row
}

/** The row for what was typed into a cell. A new entry does not replace one that somebody else has put there meanwhile. */
export const typedRow = (before: TabRecord, now: TabRecord, { col, row }: Cell): number => {
  let moved = movedRow(before, now, row)
  const isTaken = before.cells !== now.cells && now.cells.has(refName({ col, row: moved }))
  if (isTaken && !rowsOf(before).texts.has(row)) while (rowsOf(now).texts.has(moved)) moved++
  return moved
}

import { type Cell, refName } from '../formula/refs'
import { isFormula } from './cell-text'
import type { StoredValue, TabRecord } from './sheet-file'

type Axis = 'row' | 'col'

/** The rows or the columns of a tab. */
interface Lines {
  /** What tells each filled line from the others. Formulas do not: they change as their line moves. */
  texts: ReadonlyMap<number, string>
  /** The lines that hold each text. */
  places: ReadonlyMap<string, number[]>
  /** How far each line's texts reach. */
  ends: ReadonlyMap<number, number>
}

/** Reading all cells of a long table takes a while, and a formula asks for each line that it counts with. */
const known = { row: new WeakMap<TabRecord['cells'], Lines>(), col: new WeakMap<TabRecord['cells'], Lines>() }

const linesOf = ({ cells }: TabRecord, axis: Axis): Lines => {
  const read = known[axis].get(cells) ?? readLines(cells, axis)
  known[axis].set(cells, read)
  return read
}

const readLines = (cells: TabRecord['cells'], axis: Axis): Lines => {
  const across = axis === 'row' ? 'col' : 'row'
  const values = new Map<number, StoredValue[]>()
  for (const cell of cells.values()) {
    const { value } = cell
    if (value === null || value === '') continue
    const line = values.get(cell[axis]) ?? []
    if (!isFormula(value)) line[cell[across]] = value
    values.set(cell[axis], line)
  }
  const texts = new Map<number, string>()
  const places = new Map<string, number[]>()
  const ends = new Map<number, number>()
  for (const [at, line] of [...values].sort(([a], [b]) => a - b)) {
    const text = line.length > 0 ? JSON.stringify(line) : ''
    texts.set(at, text)
    ends.set(at, line.length)
    const lines = places.get(text)
    if (lines) lines.push(at)
    else if (text) places.set(text, [at])
  }
  return { texts, places, ends }
}

/** Rows that were removed or sorted change each column, but not the rows that stay: one that reaches the column has kept it. */
const keptCol = (before: TabRecord, now: TabRecord, col: number): boolean => {
  const { texts, ends } = linesOf(before, 'row')
  const { places } = linesOf(now, 'row')
  return [...texts].some(([row, text]) => (ends.get(row) ?? 0) > col && places.has(text))
}

/** Where a row or column of the tab is after somebody else has added or removed some. */
export const movedLine = (before: TabRecord, now: TabRecord, axis: Axis, line: number): number => {
  if (before.cells === now.cells) return line
  const [old, current] = [linesOf(before, axis), linesOf(now, axis)]
  const stayed = (at: number) => old.texts.get(at) === current.texts.get(at)
  if (stayed(line) || (stayed(line - 1) && stayed(line + 1))) return line
  if (axis === 'col' && keptCol(before, now, line)) return line
  // A line that was itself changed has moved like the one before it.
  for (let at = line; at >= 0; at--) {
    const text = old.texts.get(at) ?? ''
    const [from = [], to = []] = [old.places.get(text), current.places.get(text)]
    const place = to[from.indexOf(at)]
    if (place !== undefined && from.length === to.length) return line + place - at
  }
  return line
}

export const movedCell = (before: TabRecord, now: TabRecord, { col, row }: Cell): Cell => ({
  col: movedLine(before, now, 'col', col),
  row: movedLine(before, now, 'row', row),
})

/** The cell for what was typed into one. A new entry does not replace one that somebody else has put there meanwhile. */
export const typedCell = (before: TabRecord, now: TabRecord, cell: Cell): Cell => {
  const moved = movedCell(before, now, cell)
  const isTaken = before.cells !== now.cells && now.cells.has(refName(moved))
  if (isTaken && !linesOf(before, 'row').texts.has(cell.row))
    while (linesOf(now, 'row').texts.has(moved.row)) moved.row++
  return moved
}
